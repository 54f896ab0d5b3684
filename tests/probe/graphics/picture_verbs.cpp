// Picture files. None of these makes Qt's application object.
#include <system_error>

#include "BIN/stringstream.h"
#include "UDB/symbols/image_broadcaster.h"
#include "plat/fs.h"
#include "probe/commands.h"
#include "probe/graphics/picture_words.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

void Convert(const Arguments_t& arguments, Answer_t& answer) {
    const std::string& target = arguments[1];
    // The ending is tested before the picture is loaded, and it also chooses the format below:
    // what is not .png must then be .jpg. Case counts, so ".PNG" is refused.
    if (!target.ends_with(".png") && !target.ends_with(".jpg")) {
        throw WrongArguments_t();
    }
    gdi::CoreGraphicsImage_t image(TextOf(arguments[0]), NumberOf<unsigned int>(arguments[2]));
    if (arguments.size() > 3) {
        // The crop follows the loading, so the rectangle counts in pixels of the picture as
        // reduced. With the maximum 10, a file of 40 by 20 is already 10 by 5 when it is cropped.
        image.Crop(RectOf(arguments[3]));
    }
    SavePicture(image, target,
                target.ends_with(".png") ? gdi::ImageType_t::Png : gdi::ImageType_t::Jpeg);
    // The size is asked after the crop and describes the file that was written.
    answer.Line(NumberWord(image.Width()), NumberWord(image.Height()));
}

void Write(const Arguments_t& arguments, Answer_t& answer) {
    bin::stringstream out;
    gdi::CoreGraphicsImage_t(TextOf(arguments[0]), 0).ImageToPngStream(out, true);
    answer.Line(BytesWord(out.str()));
}

void Read(const Arguments_t& arguments, Answer_t& answer) {
    const Bytes_t bytes = BytesOf(arguments[0]);
    bin::stringstream in({bytes.begin(), bytes.end()});
    const gdi::CoreGraphicsImage_t image(in);
    // The state is read after the picture has been taken from the stream, so it tells how the
    // reading ended. Bytes without a picture give a size of 0 by 0 and no error line.
    answer.Line(StateWord(in), NumberWord(image.Width()), NumberWord(image.Height()));
}

udb::Symbol_t SymbolOf(const std::string& word) {
    // Any int is turned into a symbol, and whether it is a custom one is not tested at this point.
    return udb::Symbol_t{NumberOf<int>(word)};
}

void Symbols(const Arguments_t&, Answer_t& answer) {
    const auto images = udb::ImageBroadcaster().GetWaypointImageList();
    answer.Line(TextWord(images->CustomSymbolPath()));
    // The range includes LastCustom. The loop counts in int because an enumeration has no
    // increment, and numbers without a custom picture are passed over.
    for (int symbol = static_cast<int>(udb::Symbol_t::FirstCustom);
         symbol <= static_cast<int>(udb::Symbol_t::LastCustom); ++symbol) {
        if (images->CustomSymbolExists(udb::Symbol_t{symbol})) {
            answer.Line(NumberWord(symbol),
                        NumberWord(images->SymbolToImageIndex(udb::Symbol_t{symbol})));
        }
    }
}

void Symbol(const Arguments_t& arguments, Answer_t& answer) {
    const udb::Symbol_t symbol = SymbolOf(arguments[0]);
    const auto images = udb::ImageBroadcaster().GetWaypointImageList();
    const auto item = images->ImageItem(symbol);
    // The file is written before the answer, so a failed write gives an error and no line with a
    // size.
    SavePicture(item->Image(), arguments[1], gdi::ImageType_t::Png);
    answer.Line(NumberWord(images->SymbolToImageIndex(symbol)), NumberWord(item->Image().Width()),
                NumberWord(item->Image().Height()));
}

void Exchange(const Arguments_t& arguments, Answer_t& answer) {
    // The change is made through the broadcaster. Symbols and Symbol fetch the image list anew in
    // each command, so they see the exchanged pictures.
    udb::ImageBroadcaster().ChangeWaypointImageListSymbol(SymbolOf(arguments[0]),
                                                          SymbolOf(arguments[1]));
    answer.Ok();
}

constexpr Verb_t cVerbs[] = {
    {"picture convert", "FROM TO MAX [RECT]",
     "width, height; loads with that maximum (0: whole), crops, writes TO as .png or .jpg",
     Convert},
    {"picture write", "PATH", "the stream form of the file's picture, as PNG", Write},
    {"picture read", "BYTES", "the stream's state, width, height", Read},
    {"picture symbols", "", "the folder of custom symbols, then a line each: symbol, image index",
     Symbols},
    {"picture symbol", "N PATH",
     "image index, width, height of that symbol, written to PATH as PNG", Symbol},
    {"picture exchange", "A B", "ok, after two custom symbols have exchanged their pictures",
     Exchange},
};

}  // namespace

// The four numbers are x, y, width and height. This function and SavePicture stand outside the
// unnamed namespace because the drawing commands use them too.
gdi::Rect_t RectOf(const std::string& word) {
    const std::vector<double> numbers = RealsOf(word, 4);
    return {numbers[0], numbers[1], numbers[2], numbers[3]};
}

void SavePicture(const gdi::CoreGraphicsImage_t& image, const std::string& pathWord,
                 gdi::ImageType_t type) {
    // The picture is encoded in memory first and the file written in one go afterwards, so an
    // encoding that throws leaves an existing file as it was.
    bin::stringstream file;
    image.ImageToStream(file, false, type);
    // WriteFile reports failure by its return value, and an error code counts as true when it is
    // not zero. Throwing it keeps callers from answering "ok" for a file that was not written.
    if (const std::error_code error = plat::fs::WriteFile(NarrowTextOf(pathWord), file.str())) {
        throw std::system_error(error);
    }
}

std::span<const Verb_t> PictureVerbs() {
    return cVerbs;
}

}  // namespace probe
