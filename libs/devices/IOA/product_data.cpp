/*
 * Reads and writes what a unit says about its product: fixed numbers followed by as many texts as
 * the frame holds. Both packets share ReadTexts and WriteTexts, which set the encoding themselves.
 */
#include "IOA/product_data.h"

#include "WIN/encoding.h"
#include "base/metadata.h"

namespace ioa {

namespace {

// Takes texts as long as there are whole ones; that they end is no error.
void ReadTexts(iol::FrameStream_t& in, std::vector<std::wstring>& texts) {
    in.encodingg(win::Utf8Encoding());
    for (std::wstring text; !(in >> text).fail();) {
        texts.push_back(text);
    }
    // The loop ends only by a failed read. Left set, that failure would make a good frame look
    // bad.
    in.clear();
}

void WriteTexts(iol::FrameStream_t& out, const std::vector<std::wstring>& texts) {
    out.encodingp(win::Utf8Encoding());
    for (const std::wstring& text : texts) {
        out << text;
    }
}

}  // namespace

std::wstring ProductData_t::DisplayName() const {
    if (descriptions.empty()) {
        return {};
    }
    const std::wstring& description = descriptions.front();
    // " Software" is looked for first, even if " software" stands further ahead. With neither,
    // substr gets npos and returns the whole text.
    const auto capital = description.find(L" Software");
    return description.substr(
        0, capital != description.npos ? capital : description.find(L" software"));
}

std::wstring BrelkoPartNumberString(unsigned short productId) {
    return base::system::DevicePartNumber(productId);
}

void ProductData_t::Read(iol::FrameStream_t& in) {
    in >> productId >> softwareVersion;
    // ReadTexts clears the failure, so a frame cut within the numbers would otherwise pass as
    // good.
    if (!in.fail()) {
        ReadTexts(in, descriptions);
    }
}

void ProductData_t::Write(iol::FrameStream_t& out) const {
    out << productId << softwareVersion;
    WriteTexts(out, descriptions);
}

void ProductDataExt_t::Read(iol::FrameStream_t& in) {
    ReadTexts(in, texts);
}

void ProductDataExt_t::Write(iol::FrameStream_t& out) const {
    WriteTexts(out, texts);
}

}  // namespace ioa
