/*
 * Makes numbered overlay keys by adding a space and the number to the name, and converts picture
 * keys to wide text and to and from their stored form.
 */
#include "UDB/overlays/overlay_ids.h"

#include "GLO/text.h"
#include "UDB/impl/stored_form.h"

namespace udb {

namespace {

// Takes the shared base class; the callers wrap the result in their own key type again.
Name_t NumberedName(const OverlayKey_t& key, int number) {
    return Name_t(key.Name().Str() + L" " + std::to_wstring(number));
}

}  // namespace

KmlOverlayDataId_t NumberedKovlKey(const KmlOverlayDataId_t& key, int number) {
    return KmlOverlayDataId_t(NumberedName(key, number));
}

JnxOverlayDataId_t NumberedJovlKey(const JnxOverlayDataId_t& key, int number) {
    return JnxOverlayDataId_t(NumberedName(key, number));
}

std::wstring PictureId_t::WideText() const {
    return glo::wstring(mText, win::AsciiEncoding());
}

void PictureId_t::Read(doc::Input_t& in) {
    in.Deliver(ReadValue<std::string>(in), mText);
}

void PictureId_t::Write(doc::Output_t& out) const {
    out << mText;
}

}  // namespace udb
