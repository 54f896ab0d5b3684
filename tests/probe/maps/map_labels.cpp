/*
 * Places texts and road shields on a picture so that none covers another or leaves the frame. A
 * text passes the same steps each time: whether it is still wanted, its size, a claim on the room,
 * the drawing, and a note that it is written. Room that is claimed is not given back, so earlier
 * calls win and the most important texts should come first. What finds no room is dropped without
 * a sign, except that the count does not grow.
 */
#include "probe/maps/map_labels.h"

#include <algorithm>
#include <cmath>
#include <cwctype>
#include <numbers>

#include "GDI/point_buffer.h"

namespace probe {

namespace {

using namespace gdi;

// Where on a line a text may stand, as a share of its length.
constexpr double cPlacesAlongLine[] = {0.5, 0.3, 0.7, 0.15, 0.85};

double Length(const Size_t& step) {
    return std::hypot(step.width, step.height);
}

// Zero for a line of fewer than two points, which LongestPiece relies on for its empty start.
double Length(const PointBuffer_t& line) {
    double length = 0;
    for (std::size_t i = 1; i < line.size(); ++i) {
        length += Length(line[i] - line[i - 1]);
    }
    return length;
}

// Walks the line and takes off the length of each step until the rest falls within one. With steps
// of 30 and 40, a distance of 50 leaves 20 for the second step, so the share is 0.5 and the place
// is its middle. The line must not be empty.
Point_t PlaceAlong(const PointBuffer_t& line, double distance) {
    for (std::size_t i = 1; i < line.size(); ++i) {
        const Size_t step = line[i] - line[i - 1];
        if (const double length = Length(step); distance > length) {
            // Two equal points in a row make a step of length zero, by which the share could not
            // be divided.
            distance -= length;
        } else if (length > 0) {
            const double share = distance / length;
            return line[i - 1] + Size_t(share * step.width, share * step.height);
        }
    }
    // Reached when the distance goes past the end, be it only by rounding, or when all points are
    // the same.
    return line.back();
}

// Of the pieces of the line that the frame has; empty for none.
PointBuffer_t LongestPiece(const PointBuffer_t& line, const Rect_t& frame) {
    PointBufferList_t pieces;
    frame.ClipPolyline(line, pieces);
    PointBuffer_t longest;
    for (const PointBuffer_t* piece : pieces) {
        // Starts from an empty line of length zero, so a piece without length is never taken, and
        // the first of two equally long ones stays.
        if (Length(*piece) > Length(longest)) {
            longest = *piece;
        }
    }
    return longest;
}

Rect_t Around(const Point_t& middle, const Size_t& size) {
    return {middle - Size_t(size.width / 2, size.height / 2), size};
}

// Squares along a slanting text, which leave more room beside it than one rectangle would.
std::vector<Rect_t> RoomAlong(const Point_t& start, const Size_t& step, double height) {
    // Enough squares to leave no gap between them. A step of 50 with a height of 12 gives 5 + 1 =
    // 6 squares, whose middles are 10 apart, the first on the start and the last on the end. The
    // step and the height must be above zero, or count - 1 would be no divisor.
    const int count = static_cast<int>(std::ceil(Length(step) / height)) + 1;
    std::vector<Rect_t> squares;
    for (int i = 0; i < count; ++i) {
        const double share = static_cast<double>(i) / (count - 1);
        squares.push_back(
            Around(start + Size_t(share * step.width, share * step.height), {height, height}));
    }
    return squares;
}

}  // namespace

void MapLabels_t::WriteAt(const Point_t& middle, const std::wstring& text, const TextLook_t& look) {
    if (IsWanted(text)) {
        WriteIn(Around(middle, SizeOf(text, look)), text, look);
    }
}

void MapLabels_t::WriteBeside(const Rect_t& symbol, const std::wstring& text,
                              const TextLook_t& look) {
    if (!IsWanted(text)) {
        return;
    }
    constexpr double cGap = 2;
    const Size_t size = SizeOf(text, look);
    const Point_t middle = symbol.CenterPoint();
    // Distances between the middles of symbol and text. A symbol 16 wide and a text 40 wide are 28
    // + 2 = 30 apart, which leaves the gap of 2 between their edges.
    const double aside = (symbol.width + size.width) / 2 + cGap;
    const double above = (symbol.height + size.height) / 2 + cGap;
    // Tries the right, then below, the left and above, as y grows downwards. The first free place
    // ends the search.
    for (const Size_t& step :
         {Size_t(aside, 0), Size_t(0, above), Size_t(-aside, 0), Size_t(0, -above)}) {
        if (WriteIn(Around(middle + step, size), text, look)) {
            return;
        }
    }
}

// The text itself stays straight: it is set on the chord between two points of the line that lie
// one text width apart along it.
void MapLabels_t::WriteAlong(const PointBuffer_t& line, const std::wstring& text,
                             const TextLook_t& look) {
    if (!IsWanted(text)) {
        return;
    }
    constexpr double cStraight = 0.95;  // a chord that is shorter spans too sharp a bend
    const PointBuffer_t piece = LongestPiece(line, mFrame);
    const double length = Length(piece);
    const Size_t size = SizeOf(text, look);
    for (const double place : cPlacesAlongLine) {
        // The place is where the middle of the text goes. On a piece of 100 with a text of 60, the
        // place 0.5 runs from 20 to 80 and fits, while 0.15 would start at -15 and is passed over.
        // An empty piece fails here for every place, so PlaceAlong never gets one.
        const double start = place * length - size.width / 2;
        if (start < 0 || start + size.width > length) {
            continue;
        }
        Point_t from = PlaceAlong(piece, start);
        Point_t to = PlaceAlong(piece, start + size.width);
        // Keeps the text readable from left to right, whichever way the line was drawn.
        if (from.x > to.x) {
            std::swap(from, to);
        }
        const Size_t step = to - from;
        // The chord is checked first because Claim takes the room as soon as it succeeds. A text
        // 60 wide needs a chord of at least 57.
        if (Length(step) < cStraight * size.width || !Claim(RoomAlong(from, step, size.height))) {
            continue;
        }
        const double angle = std::atan2(step.height, step.width);
        // Half the height of the text at right angles to it, so that the line runs through its
        // middle. For a level text this is (0, -height / 2).
        const Size_t up(std::sin(angle) * size.height / 2, -std::cos(angle) * size.height / 2);
        mRender.SetBrush(look.color);
        // The angle was measured with y growing downwards, hence the changed sign; the call takes
        // degrees.
        mRender.DrawRotatedString(from + up, text, -angle * 180 / std::numbers::pi, true);
        Note(text);
        return;
    }
}

void MapLabels_t::DrawShield(const PointBuffer_t& line, const std::wstring& name,
                             const map::RoadShieldImages_t& shields) {
    const PointBuffer_t piece = LongestPiece(line, mFrame);
    // Both checks guard what follows: front() needs a name that is not empty, and PlaceAlong a
    // piece with points.
    if (!IsWanted(name) || piece.empty()) {
        return;
    }
    const CoreGraphicsImage_t& shield = shields.GetImage(name.front());
    for (const double place : cPlacesAlongLine) {
        const Point_t middle = PlaceAlong(piece, place * Length(piece));
        const Rect_t plate = Around(middle, shield.Size());
        if (Claim(plate)) {
            const TextLook_t look = TextOnShields();
            mRender.DrawImage(plate.TopLeft(), shield);
            // No text is measured here, as the plate has the size of the image, so the font is set
            // by hand. The other ways of writing pass through SizeOf instead.
            mRender.SetFont(mFonts.find(look.font));
            mRender.SetBrush(look.color);
            mRender.DrawString(middle, name.substr(1), RenderIntf_t::HorizontalAlignment_t::Center,
                               RenderIntf_t::VerticalAlignment_t::Center);
            Note(name);
            return;
        }
    }
}

// Only the first character decides: "120" may come again and again, "A7" only once. For shields
// that character is the code of the shield.
bool MapLabels_t::IsWanted(const std::wstring& text) const {
    return !text.empty() && (std::iswdigit(text.front()) != 0 || !mWritten.contains(text));
}

// Takes all rooms or none, so a failed try leaves nothing behind. The rooms are not compared with
// each other, as the squares of one slanting text may overlap.
bool MapLabels_t::Claim(const std::vector<Rect_t>& rooms) {
    const auto isFree = [this](const Rect_t& room) {
        return mFrame.Contains(room) && !room.IntersectsAny(mTaken);
    };
    if (!std::ranges::all_of(rooms, isFree)) {
        return false;
    }
    mTaken.insert(mTaken.end(), rooms.begin(), rooms.end());
    return true;
}

void MapLabels_t::Note(const std::wstring& written) {
    mWritten.insert(written);
    ++mCount;
}

Size_t MapLabels_t::SizeOf(const std::wstring& text, const TextLook_t& look) {
    return mFonts.GetTextDimensions(text, {look.sizeCode, look.font}, mRender);
}

// Expects that the caller has asked IsWanted and measured the text. The result tells WriteBeside
// whether to try the next side.
bool MapLabels_t::WriteIn(const Rect_t& room, const std::wstring& text, const TextLook_t& look) {
    if (!Claim(room)) {
        return false;
    }
    mRender.SetBrush(look.color);
    mRender.DrawString(room.TopLeft(), text, true);
    Note(text);
    return true;
}

}  // namespace probe
