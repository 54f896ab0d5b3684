// Areas of the plane.
#include <cmath>
#include <sstream>

#include "GLO/region.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using Vertices_t = std::vector<gpc_vertex>;

// Read by RegionOf and written by Combine, so the region in one answer can be used as an argument
// of the next verb even when it is empty.
constexpr std::string_view cEmpty = "none";

// Asks RealsOf for two numbers, and both indexes below rely on getting them.
gpc_vertex VertexOf(const std::string& word) {
    const std::vector<double> coordinates = RealsOf(word, 2);
    return {coordinates[0], coordinates[1]};
}

// `X,Y X,Y X,Y; !X,Y …`. The mark of a hole tells the reader only: the region itself counts the
// contours around a place.
glo::RegionBase_t RegionOf(const std::string& text) {
    glo::RegionBase_t region;
    std::istringstream contours(text == cEmpty ? "" : text);
    // Each piece up to a semicolon is one contour: "0,0 4,0 4,4; !1,1 2,1 2,2" gives two. A
    // semicolon at the very end adds none, because getline then finds nothing more to read.
    for (std::string contour; std::getline(contours, contour, ';');) {
        // Steps over the blanks and the mark of a hole. A piece that holds nothing else gives
        // npos, which has to be caught because substr would throw for it.
        const std::size_t start = contour.find_first_not_of(" !");
        std::istringstream words(start == contour.npos ? "" : contour.substr(start));
        Vertices_t vertices;
        for (std::string word; words >> word;) {
            vertices.push_back(VertexOf(word));
        }
        region.AddContour({static_cast<int>(vertices.size()), vertices.data()});
    }
    return region;
}

// Of the contour without its holes.
double Area(const gpc_vertex_list& contour) {
    // Adds the cross products of neighbouring corners, which make twice the area. Starting from
    // the last corner brings in the closing edge. For 0,0 4,0 4,4 0,4 the terms are 0, 0, 16 and
    // 16, so 32 / 2 = 16. The sign depends on the direction of the contour, hence the abs. There
    // must be at least one corner, as count - 1 is read at once.
    double twice = 0;
    gpc_vertex last = contour.vertices[contour.count - 1];
    for (const gpc_vertex& vertex : std::span(contour.vertices, contour.count)) {
        twice += last.x * vertex.y - vertex.x * last.y;
        last = vertex;
    }
    return std::abs(twice) / 2;
}

std::string ContourWord(const gpc_vertex_list& contour) {
    std::string words;
    for (const gpc_vertex& vertex : std::span(contour.vertices, contour.count)) {
        words += (words.empty() ? "" : " ") + NumberWord(vertex.x) + "," + NumberWord(vertex.y);
    }
    return words;
}

// The operation is a template parameter so that each one becomes a plain function that fits the
// table.
template <glo::RegionBase_t::RegionOperation_t operation>
void Combine(const Arguments_t& arguments, Answer_t& answer) {
    const glo::RegionBase_t region(RegionOf(arguments[0]), RegionOf(arguments[1]), operation);
    double area = 0;
    std::string text;
    for (auto contour = region.begin(); !contour.Equals(region.end()); ++contour) {
        // Holes count against the sum: a square of 16 with a hole of 1 in it gives 15. The text
        // marks them with "!", as RegionOf reads them.
        area += contour.Positive() ? Area(*contour) : -Area(*contour);
        text += (text.empty() ? "" : "; ") + std::string(contour.Positive() ? "" : "!") +
                ContourWord(*contour);
    }
    answer.Line(NumberWord(area), text.empty() ? std::string(cEmpty) : text);
}

void Equal(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(TruthWord(RegionOf(arguments[0]).IsEqual(RegionOf(arguments[1]))));
}

constexpr Verb_t cVerbs[] = {
    {"region union", "A B", "area and region", Combine<glo::RegionBase_t::RegionUnion>},
    {"region intersection", "A B", "area and region",
     Combine<glo::RegionBase_t::RegionIntersection>},
    {"region difference", "A B", "area and region", Combine<glo::RegionBase_t::RegionDifference>},
    {"region xor", "A B", "area and region", Combine<glo::RegionBase_t::RegionExclusiveOr>},
    {"region equal", "A B", "true or false", Equal},
};

}  // namespace

std::span<const Verb_t> RegionVerbs() {
    return cVerbs;
}

}  // namespace probe
