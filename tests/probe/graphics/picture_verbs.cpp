// Picture files. None of these makes Qt's application object.
#include <system_error>

#include "BIN/stringstream.h"
#include "plat/fs.h"
#include "probe/commands.h"
#include "probe/graphics/picture_words.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

void Convert(const Arguments_t& arguments, Answer_t& answer) {
    const std::string& target = arguments[1];
    if (!target.ends_with(".png") && !target.ends_with(".jpg")) {
        throw WrongArguments_t();
    }
    gdi::CoreGraphicsImage_t image(TextOf(arguments[0]), NumberOf<unsigned int>(arguments[2]));
    if (arguments.size() > 3) {
        image.Crop(RectOf(arguments[3]));
    }
    SavePicture(image, target,
                target.ends_with(".png") ? gdi::ImageType_t::Png : gdi::ImageType_t::Jpeg);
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
    answer.Line(StateWord(in), NumberWord(image.Width()), NumberWord(image.Height()));
}

constexpr Verb_t cVerbs[] = {
    {"picture convert", "FROM TO MAX [RECT]",
     "width, height; loads with that maximum (0: whole), crops, writes TO as .png or .jpg",
     Convert},
    {"picture write", "PATH", "the stream form of the file's picture, as PNG", Write},
    {"picture read", "BYTES", "the stream's state, width, height", Read},
};

}  // namespace

gdi::Rect_t RectOf(const std::string& word) {
    const std::vector<double> numbers = RealsOf(word, 4);
    return {numbers[0], numbers[1], numbers[2], numbers[3]};
}

void SavePicture(const gdi::CoreGraphicsImage_t& image, const std::string& pathWord,
                 gdi::ImageType_t type) {
    bin::stringstream file;
    image.ImageToStream(file, false, type);
    if (const std::error_code error = plat::fs::WriteFile(NarrowTextOf(pathWord), file.str())) {
        throw std::system_error(error);
    }
}

std::span<const Verb_t> PictureVerbs() {
    return cVerbs;
}

}  // namespace probe
