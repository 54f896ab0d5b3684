/*
 * Parses a KML text and turns its GroundOverlay elements into records. ReadGroundOverlays builds
 * the document tree, Collect walks it in document order, and ReadGroundOverlay fills one record
 * through Fields_t, which looks up children by name and converts their text. Whatever is missing
 * or can't be converted becomes an empty optional, so one bad value doesn't cost the rest of the
 * overlay. A Fields_t only points to its element, so it must not outlive the parsed document.
 */
#include "KML/impl/ground_overlays.h"

#include <charconv>
#include <cmath>
#include <initializer_list>
#include <optional>
#include <xercesc/dom/DOMElement.hpp>

#include "GLO/text.h"
#include "XML/reader.h"
#include "plat/utf8.h"

namespace kml::impl {

namespace {

using udb::KmlGroundOverlay_t;
using xercesc::DOMElement;

constexpr double cPole = 90;

// Compares without the namespace prefix, so gx:altitudeMode counts as altitudeMode. Case matters.
bool IsNamed(const DOMElement& element, const wchar_t* localName) {
    return xml::XercesToWide(element.getLocalName()) == localName;
}

// The children of an element, by their local names.
class Fields_t {
public:
    explicit Fields_t(const DOMElement& element) : mElement(&element) {}

    // Looks at direct children only, and the first of several with the same name wins.
    std::optional<Fields_t> Child(const wchar_t* name) const {
        for (auto* child = mElement->getFirstElementChild(); child;
             child = child->getNextElementSibling()) {
            if (IsNamed(*child, name)) {
                return Fields_t(*child);
            }
        }
        return std::nullopt;
    }

    // A missing child gives none, but an empty one gives an empty text. Text of nested elements is
    // included, as getTextContent joins it.
    std::optional<std::wstring> Text(const wchar_t* name) const {
        const auto child = Child(name);
        if (!child) {
            return std::nullopt;
        }
        return glo::TrimWhiteSpace(xml::XercesToWide(child->mElement->getTextContent()));
    }

    // `format` is that of std::from_chars. Editors put "+" before numbers and "#" before colours.
    template <typename Value, typename... Format>
    std::optional<Value> Number(const wchar_t* name, Format... format) const {
        // A missing child becomes an empty text here, which from_chars rejects. With base 16,
        // "#7dff0000" is trimmed to "7dff0000" and gives 0x7dff0000.
        const std::string text = glo::Trim(plat::ReadableUtf8(Text(name).value_or(L"")), "+#");
        Value value{};
        const auto [end, error] =
            std::from_chars(text.data(), text.data() + text.size(), value, format...);
        // The whole text must be used up: "12m" stops at the "m" instead of the terminating zero,
        // and gives none. Values out of range set the error, and the check for finite ones refuses
        // "inf" and "nan", which from_chars accepts for floating point.
        const bool isNumber = error == std::errc() && *end == '\0' && std::isfinite(value);
        return isNumber ? std::optional(value) : std::nullopt;
    }

    // The value is the place of the text among the words.
    template <typename Value>
    std::optional<Value> Choice(const wchar_t* name,
                                std::initializer_list<const wchar_t*> words) const {
        const auto text = Text(name);
        for (const wchar_t* const& word : words) {
            if (text == word) {
                // The reference points into the list itself, so the difference is the index:
                // "onInterval" in ReadIcon is the second word and gives 1. The words must
                // therefore stand in the order of the enumerators' values, counted from 0.
                return static_cast<Value>(&word - words.begin());
            }
        }
        return std::nullopt;
    }

    std::optional<bool> Truth(const wchar_t* name) const {
        const auto digit = Choice<bool>(name, {L"0", L"1"});
        // Tests whether a digit was found, not its value: "0" is a found false and doesn't go on
        // to the words.
        return digit ? digit : Choice<bool>(name, {L"false", L"true"});
    }

private:
    const DOMElement* mElement;
};

KmlGroundOverlay_t::LookAtType_t ReadLookAt(const Fields_t& view) {
    KmlGroundOverlay_t::LookAtType_t lookAt{.altitude = view.Number<double>(L"altitude"),
                                            .heading = view.Number<double>(L"heading"),
                                            .tilt = view.Number<double>(L"tilt"),
                                            .range = view.Number<double>(L"range")};
    const auto latitude = view.Number<double>(L"latitude");
    const auto longitude = view.Number<double>(L"longitude");
    // The position needs both angles and a latitude from -90 to 90. Otherwise it stays unset,
    // while the other values of the view are kept.
    if (latitude && longitude && std::abs(*latitude) <= cPole) {
        lookAt.position = geo::Position_t::FromDegrees(*latitude, *longitude);
    }
    return lookAt;
}

KmlGroundOverlay_t::Icon_t ReadIcon(const Fields_t& icon) {
    return {.href = icon.Text(L"href"),
            .refreshMode = icon.Choice<KmlGroundOverlay_t::Icon_t::RefreshMode_t>(
                L"refreshMode", {L"onChange", L"onInterval", L"onExpire"}),
            .refreshInterval = icon.Number<float>(L"refreshInterval"),
            .viewBoundScale = icon.Number<float>(L"viewBoundScale"),
            .viewFormat = icon.Text(L"viewFormat"),
            .httpQuery = icon.Text(L"httpQuery")};
}

udb::DegreesBox_t ReadBox(const Fields_t& box) {
    return {box.Number<double>(L"north"), box.Number<double>(L"south"), box.Number<double>(L"east"),
            box.Number<double>(L"west"), box.Number<double>(L"rotation")};
}

// Keeps an absent element apart from one that is there but has no usable values: only the latter
// calls `read`.
template <typename Value>
glo::Optional_t<Value> ReadChild(const Fields_t& parent, const wchar_t* name,
                                 Value (*read)(const Fields_t&)) {
    const auto child = parent.Child(name);
    return child ? glo::Optional_t<Value>(read(*child)) : glo::Optional_t<Value>();
}

KmlGroundOverlay_t ReadGroundOverlay(const Fields_t& fields) {
    // Names are case-sensitive, so both spellings of the snippet are tried. If both exist the
    // lower-case one counts, even when it is empty.
    KmlGroundOverlay_t overlay(
        fields.Text(L"name"), fields.Truth(L"visibility"), fields.Truth(L"open"),
        fields.Text(L"address"), fields.Text(L"phoneNumber"),
        fields.Text(fields.Child(L"snippet") ? L"snippet" : L"Snippet"),
        fields.Text(L"description"), ReadChild(fields, L"LookAt", ReadLookAt),
        fields.Text(L"styleUrl"), fields.Number<std::uint32_t>(L"color", 16),
        fields.Number<std::int32_t>(L"drawOrder"), ReadChild(fields, L"LatLonBox", ReadBox));
    overlay.Icon(ReadChild(fields, L"Icon", ReadIcon));
    overlay.Altitude(fields.Number<double>(L"altitude"));
    overlay.AltitudeMode(fields.Choice<KmlGroundOverlay_t::AltitudeMode_t>(
        L"altitudeMode", {L"clampToGround", L"relativeToGround", L"absolute"}));
    return overlay;
}

// The reader has limited the depth.
void Collect(const DOMElement& element, std::vector<KmlGroundOverlay_t>& overlays) {
    // An overlay is not searched for further ones; other elements are only passed through.
    if (IsNamed(element, L"GroundOverlay")) {
        overlays.push_back(ReadGroundOverlay(Fields_t(element)));
        return;
    }
    for (auto* child = element.getFirstElementChild(); child;
         child = child->getNextElementSibling()) {
        Collect(*child, overlays);
    }
}

}  // namespace

std::vector<KmlGroundOverlay_t> ReadGroundOverlays(std::string document) {
    xml::IStringStream_t input(std::move(document));
    const xml::Reader_t reader(input.InputSource(), xml::Namespaces_t());
    std::vector<KmlGroundOverlay_t> overlays;
    Collect(*reader.Node().Get(), overlays);
    return overlays;
}

}  // namespace kml::impl
