#pragma once

#include <gmock/gmock.h>

#include <memory>
#include <regex>
#include <string>

#include "GPXEX/gpx_file.h"
#include "GPXEX/schemas.h"
#include "THR/cancel.h"
#include "UDB/database/database.h"
#include "support/test_folder.h"

// For tests that state the inside of a GPX file, with the usual prefixes and "v2".
class GpxTest_t : public TestFolder_t {
protected:
    using Mode_t = gpxex::WriteExtensionMode_t;

    static std::string Document(const std::string& inside) {
        std::string root = R"(<gpx version="1.1" creator="test")";
        for (const gpxex::Schema_t& schema : gpxex::gcSchemas) {
            const std::string prefix = schema.prefix ? Narrow(schema.prefix) : "v2";
            root += (prefix.empty() ? " xmlns" : " xmlns:" + prefix) + "=\"" +
                    Narrow(xml::XercesToWide(schema.uri)) + '"';
        }
        return root + ">" + inside + "</gpx>";
    }

    // A waypoint, geocache, photo, route and track with every extension, as the writer writes them.
    static std::string EveryExtension(const std::string& testdata) {
        std::string inside;
        EXPECT_FALSE(plat::fs::ReadFile(testdata + "every_extension.xml", inside));
        return inside;
    }

    void ReadInto(udb::Database_t& database, const std::string& inside) const {
        Put(L"in.gpx", Document(inside));
        gpxex::ReadDatabaseFromDocument(mFolder + L"in.gpx", mCancelled, database);
    }
    const udb::Database_t& Read(const std::string& inside) {
        ReadInto(mDatabase, inside);
        return mDatabase;
    }

    // The inside of the file, without its indentation.
    std::string Written(Mode_t mode = Mode_t::Both) const {
        gpxex::WriteDocument(mFolder + L"out.gpx", mDatabase, mCancelled, mode, true, true);
        return Between(Between(Squeezed(Content(L"out.gpx")), "<gpx ", "</gpx>"), ">", "</gpx>");
    }

    static std::string Squeezed(const std::string& text) {
        return std::regex_replace(text, std::regex("\n *<"), "<");
    }
    // The text between `first` and `last`: up to the end when `last` does not come, and empty when
    // `first` does not.
    static std::string Between(const std::string& text, const std::string& first,
                               const std::string& last) {
        if (text.find(first) == text.npos) {
            return {};
        }
        const std::size_t start = text.find(first) + first.size();
        return text.substr(start, text.find(last, start) - start);
    }

    static udb::RouteId_t RouteKey(const std::wstring& name) { return {udb::Name_t(name), false}; }

    thr::CancelRequestedFunctor_t mCancelled;
    udb::Database_t mDatabase;
};
