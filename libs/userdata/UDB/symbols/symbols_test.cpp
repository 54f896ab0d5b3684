/*
 * Checks how picture files in a folder become waypoint symbols, how two symbols exchange their
 * files, and how lists are shared out to threads. The fixture writes small generated pictures into
 * the custom symbol folder, and a test then builds a list from it or asks a broadcaster for one.
 * Widths serve as marks: a picture that is two pixels wide can be recognised after its file has
 * been renamed. A list reflects the folder at the time it was made, so files have to be put there
 * first.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <map>
#include <thread>

#include "BIN/stringstream.h"
#include "UDB/symbols/image_broadcaster.h"
#include "base/files/file_error.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace udb {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr std::uint32_t cRed = 0xFFFF0000;
constexpr std::uint32_t cBlue = 0xFF0000FF;
constexpr std::uint32_t cMagenta = 0xFFFF00FF;
constexpr std::uint32_t cAlmostMagenta = 0xFEFE00FE;  // premultiplied, so not quite opaque

// A picture whose upper half has one colour and whose lower half has another.
std::string Png(int width, int height, std::uint32_t upper = cRed, std::uint32_t lower = cRed) {
    // The middle is rounded down to a whole row. A picture of height 1 has no upper half, so all
    // of it gets the lower colour.
    const gdi::Raster_t pixels(width, height);
    const auto middle = pixels.Pixels().begin() + width * (height / 2);
    std::fill(pixels.Pixels().begin(), middle, upper);
    std::fill(middle, pixels.Pixels().end(), lower);
    bin::stringstream file;
    gdi::CoreGraphicsImage_t(gdi::CGImage::Adopt(pixels)).ImageToPngStream(file, false);
    return file.str();
}

// The folder of custom symbols in the test's own home.
class Symbols : public testing::Test {
protected:
    Symbols() { plat::fs::CreateFolders(mFolder); }

    void Put(const std::string& name, const std::string& content = Png(1, 1)) const {
        // The write reports an error as its result, so a false value means success.
        ASSERT_FALSE(plat::fs::WriteFile(mFolder + name, content));
    }
    // Each picture is one pixel wider than the one before, so that one can follow where it went.
    void PutMarked(const std::vector<std::string>& names) const {
        for (std::size_t index = 0; index < names.size(); ++index) {
            Put(names[index], Png(static_cast<int>(index) + 1, 1));
        }
    }
    // "NAME=WIDTH" for each file.
    std::vector<std::string> Marks() const {
        std::vector<std::string> names;
        // Sorted, because the expected lists are in order of name and a folder may be listed in
        // another.
        plat::fs::List(mFolder, names);
        std::ranges::sort(names);
        for (std::string& name : names) {
            // One digit of the width is enough, as the tests that compare marks put at most three
            // files in the folder.
            name +=
                "=" + std::to_string(gdi::ImageDimensions(plat::ReadableWide(mFolder + name)).width)
                          .substr(0, 1);
        }
        return names;
    }

    const std::string mFolder = plat::ReadableUtf8(WaypointImages_t::CustomSymbolPath());
};

TEST_F(Symbols, AFileBelongsToTheSymbolOfItsNumber) {
    // The built-in symbols alone, numbered 0 to 265.
    EXPECT_EQ(266u, WaypointImages_t().Count());
    // None of these may count: 64 is past the last number, 63, others have no plain ASCII digits
    // as their stem, and the rest lack a known picture type. Their content is unreadable, so a
    // list that took one of them for a symbol would throw and not merely count wrongly.
    for (const char* name : {"64.png", "7a.png", "7.gif", "7", ".png", "-1.png", "٣.png",
                             "99999999999.png", "5.png.txt"}) {
        Put(name, "no picture");
    }
    // A folder is passed over even when its name would fit a symbol.
    plat::fs::CreateFolder(mFolder + "9.png");
    EXPECT_EQ(266u, WaypointImages_t().Count());

    Put("12.bmp");
    // This one can't be read, but PNG comes before JPEG and the case of the extension doesn't
    // matter, so 3.PNG is taken and this file is never opened.
    Put("3.jpg", "no picture");
    Put("3.PNG");
    Put("0063.jpeg");
    const WaypointImages_t images;
    EXPECT_EQ(269u, images.Count());
    // Custom pictures follow the built-in ones in order of their numbers, not of their creation:
    // 3, 12 and 63 get the indexes 266, 267 and 268.
    const std::pair<int, unsigned int> pairs[] = {{0, 0},     {20, 20},   {265, 265},
                                                  {503, 266}, {512, 267}, {563, 268}};
    for (const auto& [symbol, index] : pairs) {
        EXPECT_EQ(index, images.SymbolToImageIndex(Symbol_t{symbol}));
        EXPECT_EQ(Symbol_t{symbol}, images.ImageIndexToSymbol(index));
    }
    // Below the range, in the gap between built-in and custom symbols, a custom number without a
    // file, and past the end: all fall back to the blue flag, 141.
    for (const int without : {-1, 266, 300, 499, 510, 564}) {
        EXPECT_EQ(141u, images.SymbolToImageIndex(Symbol_t{without}));
    }
    EXPECT_EQ(Symbol_t::BlueFlag, images.ImageIndexToSymbol(269));
    EXPECT_TRUE(images.IsValidCustomIndex(268));
    // 265 is the last built-in picture, and 269 is one past the last custom one.
    EXPECT_FALSE(images.IsValidCustomIndex(265) || images.IsValidCustomIndex(269));
    EXPECT_TRUE(images.CustomSymbolExists(Symbol_t{563}));
    EXPECT_FALSE(images.CustomSymbolExists(Symbol_t{510}));
}

TEST_F(Symbols, CustomPicturesAreShrunkUprightAndMagentaIsTransparent) {
    // Twice the largest width, so it is halved. Red in row 2 and blue in row 13 show that it isn't
    // upside down afterwards.
    Put("0.png", Png(32, 32, cRed, cBlue));
    // Exactly as wide as allowed, so the height of 40 stays. The magenta half becomes zero, while
    // the colour that differs slightly from it is kept.
    Put("1.png", Png(16, 40, cMagenta, cAlmostMagenta));
    // Smaller pictures aren't enlarged.
    Put("2.png", Png(9, 2));
    const WaypointImages_t images;
    const auto Picture = [&](int number) {
        return images.ImageItem(Symbol_t{500 + number})->Image().Picture();
    };
    EXPECT_EQ(16, Picture(0)->Width());
    EXPECT_EQ(16, Picture(0)->Height());
    EXPECT_EQ(cRed, Picture(0)->Row(2)[8]);
    EXPECT_EQ(cBlue, Picture(0)->Row(13)[8]);
    EXPECT_EQ(40, Picture(1)->Height());
    EXPECT_EQ(0u, Picture(1)->Row(0)[0]);
    EXPECT_EQ(cAlmostMagenta, Picture(1)->Row(39)[0]);
    EXPECT_EQ(9, Picture(2)->Width());
}

TEST_F(Symbols, TwoSymbolsExchangeTheirPictures) {
    // The marks in the expected names tell which picture went where. With 5.png=1 and 009.jpg=2,
    // the numbers change places as they were written and the types stay with their pictures, which
    // gives 009.png=1 and 5.jpg=2. In the cases that throw, the folder must look as it did before.
    const struct {
        const char* what;
        std::vector<std::string> files;
        std::vector<std::string> after;
        bool throws = false;
        int a = 505;
        int b = 509;
    } cases[] = {
        {"none has a picture", {"7.png"}, {"7.png=1"}},
        {"only one has", {"09.bmp"}, {"5.bmp=1"}},
        {"only the other has", {"5.bmp"}, {"9.bmp=1"}},
        {"both have", {"5.png", "009.jpg"}, {"009.png=1", "5.jpg=2"}},
        {"a file is called temp", {"5.png", "9.png", "temp"}, {"5.png=2", "9.png=1", "temp=3"}},
        {"with itself", {"5.png"}, {"5.png=1"}, false, 505, 505},
        {"with a built-in one", {"5.png"}, {"5.png=1"}, false, 505, 20},
        {"an unused file has the new name",
         {"5.png", "5.jpg", "9.jpg"},
         {"5.jpg=2", "5.png=1", "9.jpg=3"},
         true},
        {"the same with the other symbol",
         {"5.jpg", "9.png", "9.jpg"},
         {"5.jpg=1", "9.jpg=3", "9.png=2"},
         true},
        {"an unused file would count in its place",
         {"5.jpg", "9.png", "9.tif"},
         {"5.jpg=1", "9.png=2", "9.tif=3"},
         true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // The files of the previous case would otherwise take part in this one.
        plat::fs::RemoveAll(mFolder);
        plat::fs::CreateFolders(mFolder);
        PutMarked(c.files);
        WaypointImages_t images;
        // Noted before the exchange. A symbol without a picture gives the index of the blue flag,
        // so the comparison below also holds when one or both have none.
        const unsigned int ofA = images.SymbolToImageIndex(Symbol_t{c.a});
        const unsigned int ofB = images.SymbolToImageIndex(Symbol_t{c.b});
        if (c.throws) {
            EXPECT_THROW(images.ChangeCustomSymbolId(Symbol_t{c.a}, Symbol_t{c.b}),
                         base::file::Exception_t);
        } else {
            images.ChangeCustomSymbolId(Symbol_t{c.a}, Symbol_t{c.b});
        }
        EXPECT_EQ(c.after, Marks());
        // The cases with 505 or 20 as the second symbol change nothing, and neither do those that
        // throw.
        const bool exchanged = !c.throws && c.b == 509;
        EXPECT_EQ(exchanged ? ofB : ofA, images.SymbolToImageIndex(Symbol_t{c.a}));
        EXPECT_EQ(exchanged ? ofA : ofB, images.SymbolToImageIndex(Symbol_t{c.b}));
    }
}

TEST_F(Symbols, EachThreadHasItsListUntilTheSymbolsChange) {
    ImageBroadcaster_t& broadcaster = ImageBroadcaster();
    // Held to the end of the test, so that a list made later can't have the same address and be
    // taken for this one.
    const auto own = broadcaster.GetWaypointImageList();
    EXPECT_EQ(own, broadcaster.GetWaypointImageList());
    std::jthread([&] { EXPECT_NE(own, broadcaster.GetWaypointImageList()); }).join();

    Put("9.png", Png(3, 3));
    // A new file alone changes nothing: the thread keeps its list until the broadcaster is told to
    // reset.
    EXPECT_EQ(own, broadcaster.GetWaypointImageList());
    broadcaster.ResetWaypointImageList();
    // The old list still works for its holder and shows the old state, 266 pictures, while a new
    // request finds 9.png as well.
    EXPECT_EQ(266u, own->Count());
    EXPECT_EQ(267u, broadcaster.GetWaypointImageList()->Count());
    broadcaster.ChangeWaypointImageListSymbol(Symbol_t{505}, Symbol_t{509});
    EXPECT_TRUE(broadcaster.GetWaypointImageList()->CustomSymbolExists(Symbol_t{505}));

    // The folder changes without a reset. The exchange must read it anew, or it would try to
    // rename 5.png, which is gone, and would know nothing of 6.png.
    plat::fs::Remove(mFolder + "5.png");
    Put("6.png");
    broadcaster.ChangeWaypointImageListSymbol(Symbol_t{505}, Symbol_t{506});
    EXPECT_TRUE(broadcaster.GetWaypointImageList()->CustomSymbolExists(Symbol_t{505}));

    Put("4.png", "no picture");
    broadcaster.ResetWaypointImageList();
    // Asked twice, because a failed attempt must leave no list behind that the second one would
    // get.
    for (int attempt = 0; attempt < 2; ++attempt) {
        try {
            broadcaster.GetWaypointImageList();
            ADD_FAILURE();
        } catch (const gdi::InvalidImage_t& error) {
            EXPECT_THAT(error.Reason(), testing::EndsWith(L"/4.png"));
        }
    }
    plat::fs::Remove(mFolder + "4.png");
    // No reset is needed after the failure, since no list was entered for this thread. The 267th
    // picture is 5.png.
    EXPECT_EQ(267u, broadcaster.GetWaypointImageList()->Count());
}

// Files change their names while other threads read them, and lists go while these hold them.
TEST_F(Symbols, ThreadsAskWhileTheSymbolsChange) {
    PutMarked({"5.png", "9.png"});
    ImageBroadcaster_t broadcaster;
    std::atomic<bool> done = false;
    std::vector<std::jthread> readers;
    for (int reader = 0; reader < 3; ++reader) {
        readers.emplace_back([&] {
            while (!done) {
                // An exchange renames both files, so whoever asks must find 266 and 2 pictures. A
                // list made halfway through could have another count.
                EXPECT_EQ(268u, broadcaster.GetWaypointImageList()->Count());
            }
        });
    }
    // An odd number of exchanges leaves the two pictures swapped, so symbol 505 ends with the one
    // that is two pixels wide.
    for (int change = 0; change < 5; ++change) {
        broadcaster.ChangeWaypointImageListSymbol(Symbol_t{505}, Symbol_t{509});
    }
    // Must come before the readers are cleared: destroying them waits for their loops, which end
    // when this is set.
    done = true;
    readers.clear();
    const auto images = broadcaster.GetWaypointImageList();
    EXPECT_EQ(2, images->ImageItem(Symbol_t{505})->Image().Picture()->Width());
}

bool HasInk(const gdi::CGImage& picture) {
    // Asks for more than a few stray pixels, and counts those that are more than half opaque.
    constexpr int cFewestPixels = 20;
    return std::ranges::count_if(picture.Pixels(), [](std::uint32_t pixel) {
               return gdi::Color_t(pixel).Alpha() > 0.5;
           }) >= cFewestPixels;
}

// A missing picture would silently be a blank one, and a copied file would show another's.
TEST_F(Symbols, EveryBuiltInPictureIsThere) {
    const WaypointImages_t waypoints;
    // From the pixels of a picture to the first symbol that showed them.
    std::map<std::vector<std::uint32_t>, int> seen;
    for (int symbol = 0; symbol <= static_cast<int>(Symbol_t::LastBuiltIn); ++symbol) {
        const gdi::CGImageRef picture = waypoints.ImageItem(Symbol_t{symbol})->Image().Picture();
        EXPECT_TRUE(picture->Width() == 16 && picture->Height() == 16 && HasInk(*picture))
            << symbol;
        const auto [same, isNew] =
            seen.try_emplace({picture->Pixels().begin(), picture->Pixels().end()}, symbol);
        // Two symbols may look alike if the symbol map gives them the same entry. Otherwise one
        // picture is a copy of another by mistake.
        EXPECT_TRUE(isNew || SymbolImageMap().at(Symbol_t{symbol}) ==
                                 SymbolImageMap().at(Symbol_t{same->second}))
            << symbol << " looks like " << same->second;
    }
    for (unsigned int index = 0; index < DirectionImages_t::cCount; ++index) {
        EXPECT_TRUE(HasInk(*ImageBroadcaster().GetDirectionImageList().GetImage(index).Picture()));
    }
    for (unsigned int index = 0; index < FolderImageList_t::cCount; ++index) {
        EXPECT_TRUE(HasInk(*ImageBroadcaster().GetFolderImageList().GetImage(index).Picture()));
    }
}

}  // namespace
}  // namespace udb
