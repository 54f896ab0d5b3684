/*
 * Turns children of a GPX element into database values and writes such values back through
 * Output_t, where unknown or empty ones leave no element behind.
 */
#include "GPXEX/records/common.h"

#include "GPXEX/values/times.h"

namespace gpxex {

udb::Name_t NameIn(Element_t record) {
    return udb::Name_t(record.Child(u"name").Text());
}

// An existing `desc` wins even if its text is empty; `cmt` counts only when there is no `desc`.
std::wstring DescriptionIn(Element_t record) {
    const Element_t description = record.Child(u"desc");
    return (description ? description : record.Child(u"cmt")).Text();
}

udb::Links_t LinksIn(Element_t record) {
    udb::Links_t links;
    for (const Element_t& link : record.Children(u"link")) {
        // Only the address is kept, so a link's own text and type are not written again.
        links.push_back(link.Attribute(u"href"));
    }
    return links;
}

glo::Optional_t<double> AltitudeIn(Element_t point) {
    const Element_t altitude = point.Child(u"ele");
    if (!altitude) {
        return {};
    }
    return NumberIn<double>(altitude.Text());
}

glo::Optional_t<glo::Time_t> TimeIn(Element_t point) {
    const Element_t time = point.Child(u"time");
    if (!time) {
        return {};
    }
    return TimeOf(xml_schema::date_time(time.Text(), nullptr));
}

void WriteTexts(Output_t& out, const udb::Name_t& name, const std::wstring& description,
                const udb::Links_t& links) {
    out.Leaf(L"name", name.Str());
    out.Leaf(L"desc", description);
    for (const std::wstring& link : links) {
        out.Open(L"link");
        out.Attribute(L"href", link);
        out.Close();
    }
}

// In a GPX 1.1 point, `ele` and `time` stand before `name`, so this has to be called ahead of
// WriteTexts().
void WriteAltitudeAndTime(Output_t& out, const glo::Optional_t<double>& altitude,
                          const glo::Optional_t<glo::Time_t>& time) {
    if (altitude.IsKnown()) {
        out.Leaf(L"ele", DecimalText(altitude.GetValue()));
    }
    if (time.IsKnown()) {
        out.Leaf(L"time", time.GetValue().StrUtc());
    }
}

}  // namespace gpxex
