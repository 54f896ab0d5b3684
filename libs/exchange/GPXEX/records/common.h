#pragma once

#include <string>
#include <xercesc/dom/DOMDocument.hpp>

#include "GPXEX/extension_document.h"
#include "GPXEX/gpx_file.h"
#include "GPXEX/impl/element.h"
#include "GPXEX/impl/output.h"
#include "THR/throw_if_cancelled.h"
#include "UDB/database/database.h"

// What reading and writing all kinds of records share.
namespace gpxex {

struct Import_t {
    udb::Database_t& database;  // a fresh one
    const thr::CancelRequested_t& cancelled;
};

struct Export_t {
    bool WritesVersion3() const { return mode != WriteExtensionMode_t::Newer; }
    bool WritesNewer() const { return mode != WriteExtensionMode_t::Version3; }

    const udb::Database_t& database;
    Output_t& out;
    WriteExtensionMode_t mode;
    const thr::CancelRequested_t& cancelled;
};

// ----- The elements of GPX itself.

udb::Name_t NameIn(Element_t record);
std::wstring DescriptionIn(Element_t record);  // `desc`, else `cmt`
udb::Links_t LinksIn(Element_t record);
glo::Optional_t<double> AltitudeIn(Element_t point);
glo::Optional_t<glo::Time_t> TimeIn(Element_t point);

void WriteTexts(Output_t& out, const udb::Name_t& name, const std::wstring& description,
                const udb::Links_t& links);
void WriteAltitudeAndTime(Output_t& out, const glo::Optional_t<double>& altitude,
                          const glo::Optional_t<glo::Time_t>& time);

// ----- Extensions.

// Takes an optional member of a binding into an optional field of a record.
template <typename Value, typename Member>
void Take(const Member& member, glo::Optional_t<Value>& field) {
    if (member.present()) {
        field = static_cast<Value>(member.get());
    }
}

// Gives an optional field of a record to an optional member of a binding.
template <typename Value, typename Member>
void Give(const glo::Optional_t<Value>& field, Member& member) {
    if (field.IsKnown()) {
        member.set(field.GetValue());
    }
}

template <typename Value, typename Member>
glo::Optional_t<Value> ValueOf(const Member& member) {
    glo::Optional_t<Value> value;
    Take(member, value);
    return value;
}

// The text of an optional member of a binding, empty when there is none.
template <typename Member>
std::wstring TextOf(const Member& member) {
    return member.present() ? std::wstring(member.get()) : std::wstring();
}

template <typename Member>
void GiveText(const std::wstring& text, Member& member) {
    if (!text.empty()) {
        member.set(xml::WritableText(text));
    }
}

template <typename Binding>
void WriteExtension(Output_t& out, std::type_identity_t<RootFunction_t<Binding>> root,
                    const Binding& object, const Schema_t& schema) {
    out.Copy(*MakeDocument(root, object, schema)->getDocumentElement());
}

// Writes a record's documents of the table, and releases them.
template <typename Key>
void WriteFurtherExtensions(Output_t& out, ExtensionTable_t<Key>& table, const Key& key) {
    const auto [first, last] = table.equal_range(key);
    for (auto entry = first; entry != last; ++entry) {
        out.Copy(*entry->second->RootElement().Get());
    }
    table.erase(first, last);
}

}  // namespace gpxex
