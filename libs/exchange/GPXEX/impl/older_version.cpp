/*
 * Rewrites a file of GPX 1.0 as one of 1.1, so that the rest of the reader knows one version only.
 * The parser reports each start, text and end to a converter, which keeps a stack of open elements
 * and decides for each what becomes of it from its parent, namespace and name. Values gather in
 * the current record, finished records in three long texts for waypoints, routes and tracks, and
 * these are joined in the order that 1.1 demands. Nothing is validated here: faults are carried
 * over for the validation of the new file to find.
 */
#include "GPXEX/impl/older_version.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <initializer_list>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>
#include <xercesc/framework/XMLFormatter.hpp>
#include <xercesc/sax2/Attributes.hpp>
#include <xercesc/util/XMLString.hpp>

#include "GPXEX/schemas.h"
#include "THR/throw_if_cancelled.h"
#include "WIN/files/temp_file.h"
#include "XML/error.h"
#include "XML/library.h"
#include "XML/plain_reader.h"
#include "XML/string.h"
#include "base/files/file_error.h"
#include "base/files/path.h"

namespace gpxex {

namespace {

using xercesc::XMLFormatter;
using xml::XercesString_t;
using View_t = std::u16string_view;

// Compared with whole attribute names and with prefixes, since a declaration is either `xmlns` or
// `xmlns:` and a prefix.
constexpr char16_t cDeclaration[] = u"xmlns";

// The plain values of records, in the order of GPX 1.1. Both versions name them alike, but for the
// address. Routes and tracks have those from `name` to `url`.
constexpr View_t cValues[] = {u"ele", u"time", u"name", u"cmt", u"desc", u"url", u"sym", u"type"};
// These have to be adapted when the list changes. Positions 2 to 5 are `name`, `cmt`, `desc` and
// `url`.
constexpr std::size_t cName = 2, cUrl = 5;  // in this list

constexpr std::size_t cLongestRecord = 20'000'000;  // without its points

// The file that is converted may be sound.
void RequireWritten(bool isWritten, const std::wstring& path) {
    // The exception names the folder and not the file, which is a temporary one that means nothing
    // to the user.
    if (!isWritten) {
        throw base::file::Exception_t(__FILE__, __LINE__, L"The converted file can't be written\n",
                                      base::file::PathComponents_t(path).directory);
    }
}

// A text of any length, the most of which lies in a temporary file.
class LongText_t {
public:
    // The text is appended first and moved to the file once the buffer has reached its limit, so
    // the buffer can exceed that limit by one text. Failed writes aren't noticed here; the stream
    // remembers them until Give() checks it.
    void Add(std::string_view text) {
        mEnd += text;
        if (mEnd.size() >= cMostInMemory) {
            if (!mFile) {
                mFile.emplace(L"gpx", 0);
                mStream.open(base::file::SystemPath(mFile->Path()), cMode | std::ios::trunc);
            }
            mStream.write(mEnd.data(), std::ssize(mEnd));
            mEnd.clear();
        }
    }
    // Gives it away, and is empty then. `add` takes pieces.
    template <typename Add>
    void Give(Add add) {
        // No file means that the text never reached the limit, and the buffer is all there is.
        if (mFile) {
            // Leads back to the start, and is also the positioning that a file stream needs
            // between writing and reading.
            mStream.seekg(0);
            std::string piece(cMostInMemory, '\0');
            // The last read is mostly short and fails, but has still fetched something, hence the
            // second condition. With 2.5 MiB in the file, the pieces are 1, 1 and 0.5 MiB, and the
            // next read gets nothing and ends the loop.
            while (mStream.read(piece.data(), std::ssize(piece)) || mStream.gcount() > 0) {
                add(std::string_view(piece).substr(0, mStream.gcount()));
            }
            // Reading has to have ended at the end of the file. After a failed write the stream is
            // still in error, no read succeeds, and this throws.
            RequireWritten(!mStream.bad() && mStream.eof(), mFile->Path());
            // The stream lets go of the file before that is given up. Add() can then begin a new
            // one, as it does for the points of the next route or track.
            mStream.close();
            mFile.reset();
        }
        // The buffer holds what came after the last move to the file, so it goes last.
        add(std::string_view(mEnd));
        mEnd.clear();
    }

private:
    static constexpr std::size_t cMostInMemory = 1024 * 1024;
    static constexpr std::ios::openmode cMode = std::ios::in | std::ios::out | std::ios::binary;

    std::optional<win::SmartTempFile_t> mFile;
    std::fstream mStream;
    std::string mEnd;
};

// Writes each record anew when it ends, since its values may stand in any order. So may the
// records: those of a kind are gathered.
class Converter_t : public xml::PlainHandler_t {
public:
    explicit Converter_t(const thr::CancelRequested_t& cancelled)
        : mCancelled(cancelled), mOut("UTF-8", &mTarget) {}

    void Start(const XMLCh* name, const xercesc::Attributes& attributes) override;
    void End(const XMLCh* name) override;
    void Text(const XMLCh* text, XMLSize_t length) override;

    void Write(std::ostream& out);

private:
    // What an element of the old file becomes.
    enum class Kind_t {
        File,
        Path,  // a route or track
        Segment,
        Point,
        Value,
        Extensions,
        Copy,  // of another namespace
        Dropped
    };
    // One entry for each open element. `declarationCount` is the number of declarations before its
    // own, and cutting the list back to it ends their scope.
    struct Open_t {
        Kind_t kind;
        std::size_t value = 0;             // in cValues
        std::size_t declarationCount = 0;  // around it
    };
    struct Declaration_t {
        XercesString_t prefix;
        XercesString_t uri;
    };
    // Collects a point, or a route or track without its points, until the element ends. Each value
    // is stored as finished markup in its place in cValues, so writing the array in turn gives the
    // order of 1.1 whatever the order in the file.
    struct Record_t {
        std::string startTag;  // without its end
        std::array<std::string, std::size(cValues)> values = {};
        std::string extensions = {};
        std::size_t length = 0;  // of what the old file says in it
    };

    // Lets the one formatter write into changing strings. `text` has to be set before each use,
    // which Into() does.
    class Target_t : public xercesc::XMLFormatTarget {
    public:
        void writeChars(const XMLByte* bytes, XMLSize_t count, XMLFormatter*) override {
            text->append(reinterpret_cast<const char*>(bytes), count);
        }
        std::string* text = nullptr;
    };

    Open_t Judge(View_t name) const;
    void Declare(const xercesc::Attributes& attributes);
    View_t NamespaceOf(View_t prefix) const;  // empty where it is declared nowhere

    // Also turns escaping off, so markup can follow at once. The result writes into `text` until
    // the next call, so no other call of Into() may come between two parts of one output.
    XMLFormatter& Into(std::string& text) {
        mTarget.text = &text;
        return mOut << XMLFormatter::NoEscapes;
    }
    void AddAttribute(std::string& text, const XercesString_t& name, const XMLCh* value);
    std::string StartTag(View_t name, const xercesc::Attributes& attributes,
                         std::initializer_list<const char16_t*> kept);
    std::string EndTag(View_t name);
    static void AddContent(const Record_t& record, LongText_t& target);
    void AddValue(std::size_t number);
    void AddCopy(const XMLCh* name, const xercesc::Attributes& attributes);
    void AddSurroundings(const xercesc::Attributes& attributes);
    void Lengthen(std::size_t length);
    // Points don't nest in points, nor routes or tracks in each other, so one record of each sort
    // is enough. While a point is open its values go there, and otherwise to the route or track
    // around it.
    Record_t& Record() { return mIsInPoint ? mPoint : mPath; }

    const thr::CancelRequested_t& mCancelled;
    Target_t mTarget;
    XMLFormatter mOut;

    std::vector<Open_t> mOpen;
    std::vector<Declaration_t> mDeclarations;
    XercesString_t mValue;  // the text of the one that is being read
    Record_t mPath;
    LongText_t mPathPoints;
    Record_t mPoint;
    bool mIsInPoint = false;

    std::string mRoot;
    std::string mRootEnd;
    LongText_t mWaypoints, mRoutes, mTracks;
};

View_t LocalName(View_t name) {
    // Without a colon, find() gives npos, and npos + 1 is 0, so the whole name is returned.
    return name.substr(name.find(u':') + 1);
}

View_t PrefixOf(View_t name) {
    const std::size_t colon = name.find(u':');
    return colon == name.npos ? View_t() : name.substr(0, colon);
}

bool IsPoint(View_t name) {
    return name == u"wpt" || name == u"rtept" || name == u"trkpt";
}

void Converter_t::Start(const XMLCh* name, const xercesc::Attributes& attributes) {
    thr::ThrowIfCancelled(mCancelled);
    // Taken before Declare(), so that it excludes the element's own declarations. Those are needed
    // in Judge(), because an element may declare the very prefix that it bears.
    const std::size_t declarationCount = mDeclarations.size();
    Declare(attributes);
    // Judge() sees the parent at the top of the stack, as the new element is pushed only with its
    // result.
    mOpen.push_back(Judge(name));
    mOpen.back().declarationCount = declarationCount;
    switch (mOpen.back().kind) {
        case Kind_t::File:
            mRootEnd = EndTag(name);
            mRoot = StartTag(name, attributes, {});
            // Version 1.1 requires a creator. A missing one becomes an empty attribute.
            AddAttribute(mRoot, u"creator", attributes.getValue(u"creator"));
            break;
        case Kind_t::Path:
            // Replaces the whole record, so that no values or length remain from the route or
            // track before.
            mPath = {StartTag(name, attributes, {})};
            break;
        case Kind_t::Segment:
            mPathPoints.Add(StartTag(name, attributes, {}) + ">");
            break;
        case Kind_t::Point:
            mIsInPoint = true;
            mPoint = {StartTag(name, attributes, {u"lat", u"lon"})};
            break;
        case Kind_t::Copy:
            AddCopy(name, attributes);
            break;
        default:
            break;
    }
}

void Converter_t::End(const XMLCh* name) {
    const Open_t closed = mOpen.back();
    mOpen.pop_back();
    // The declarations of this element end with it.
    mDeclarations.resize(closed.declarationCount);
    const Kind_t parent = mOpen.empty() ? Kind_t::Dropped : mOpen.back().kind;
    switch (closed.kind) {
        case Kind_t::Path: {
            LongText_t& target = LocalName(name) == u"rte" ? mRoutes : mTracks;
            // The values of the route or track go first, although they may have followed its
            // points in the file; this is why the points wait in a text of their own. For a `name`
            // behind the segment, the name still comes out ahead of `trkseg`.
            AddContent(mPath, target);
            // Empties the points for the next route or track. A long one comes in several pieces,
            // and a cancel is noticed between them.
            mPathPoints.Give([&](std::string_view piece) {
                thr::ThrowIfCancelled(mCancelled);
                target.Add(piece);
            });
            target.Add(EndTag(name));
            break;
        }
        case Kind_t::Segment:
            mPathPoints.Add("</trkseg>");
            break;
        case Kind_t::Point: {
            // A point directly in the root is a waypoint. Others join the points of their route or
            // track, in the order of the file.
            LongText_t& target = parent == Kind_t::File ? mWaypoints : mPathPoints;
            AddContent(mPoint, target);
            target.Add(EndTag(name));
            mIsInPoint = false;
            break;
        }
        case Kind_t::Value:
            // Elements within a value count as values themselves, and their text is part of the
            // outer one: `<name>a<b>c</b></name>` gives `ac`. Only the end of the outermost closes
            // it.
            if (parent != Kind_t::Value) {
                AddValue(closed.value);
            }
            break;
        case Kind_t::Copy:
            Into(Record().extensions) << u"</" << name << u">";
            break;
        default:
            break;
    }
}

void Converter_t::Text(const XMLCh* text, XMLSize_t length) {
    if (mOpen.back().kind == Kind_t::Value) {
        Lengthen(length);
        // The parser may deliver one text in several pieces, so it is appended here and escaped
        // only when the value ends.
        mValue.append(text, length);
    } else if (mOpen.back().kind == Kind_t::Copy) {
        Lengthen(length);
        Into(Record().extensions).formatBuf(text, length, XMLFormatter::CharEscapes);
    }
}

void Converter_t::Write(std::ostream& out) {
    const auto write = [&](std::string_view text) {
        thr::ThrowIfCancelled(mCancelled);
        out.write(text.data(), std::ssize(text));
    };
    // The version is added here, as the start tag was kept open and without the old one.
    write(mRoot + " version=\"1.1\">");
    mWaypoints.Give(write);
    mRoutes.Give(write);
    mTracks.Give(write);
    write(mRootEnd);
}

Converter_t::Open_t Converter_t::Judge(View_t name) const {
    if (mOpen.empty()) {
        return {Kind_t::File};
    }
    const Kind_t parent = mOpen.back().kind;
    // What lies within a value, a copy or something dropped shares its fate, whatever its name. An
    // undeclared prefix within a copy is thus kept, and makes the new file invalid.
    if (parent == Kind_t::Value || parent == Kind_t::Copy || parent == Kind_t::Dropped) {
        return {parent};
    }
    const View_t nameSpace = NamespaceOf(PrefixOf(name));
    if (nameSpace != gcGpx10.uri) {
        // Foreign elements directly in the root or in a segment are dropped. In points, routes,
        // tracks and `extensions` they are copied, provided that their namespace is known.
        const bool isKept = parent != Kind_t::File && parent != Kind_t::Segment;
        return {isKept && !nameSpace.empty() ? Kind_t::Copy : Kind_t::Dropped};
    }
    const View_t local = LocalName(name);
    const bool isInPath = parent == Kind_t::Path;
    if (IsPoint(local) && (isInPath || parent == Kind_t::Segment)) {
        return {Kind_t::Point};  // also in the wrong place, for validation to refuse it
    }
    if (parent == Kind_t::File) {
        const bool isPath = local == u"rte" || local == u"trk";
        return {local == u"wpt" ? Kind_t::Point : isPath ? Kind_t::Path : Kind_t::Dropped};
    }
    if (isInPath && local == u"trkseg") {
        return {Kind_t::Segment};
    }
    if (isInPath || parent == Kind_t::Point) {
        // A name that isn't in the list gives 8, its length, which fails both tests below.
        const auto value = static_cast<std::size_t>(std::ranges::find(cValues, local) - cValues);
        if (local == u"extensions") {  // version 1.0 has none, but some programs write them
            return {Kind_t::Extensions};
        }
        // A route or track takes positions 2 to 5, so an `ele` (0) or `sym` (6) in it is dropped,
        // while a point takes all eight.
        if (isInPath ? value >= cName && value <= cUrl : value < std::size(cValues)) {
            return {Kind_t::Value, value};
        }
    }
    return {Kind_t::Dropped};
}

void Converter_t::Declare(const xercesc::Attributes& attributes) {
    for (XMLSize_t i = 0; i < attributes.getLength(); ++i) {
        const View_t name = attributes.getQName(i);
        const View_t uri = attributes.getValue(i);
        // An empty address is kept here, since `xmlns=""` ends the default namespace of the
        // elements around it.
        if (name == cDeclaration) {
            mDeclarations.push_back({{}, XercesString_t(uri)});
        } else if (PrefixOf(name) == cDeclaration && !uri.empty()) {
            mDeclarations.push_back({XercesString_t(LocalName(name)), XercesString_t(uri)});
        }
    }
}

// Searches from the newest declaration back, so that an inner one hides an outer one of the same
// prefix. An empty prefix finds the default namespace.
View_t Converter_t::NamespaceOf(View_t prefix) const {
    const auto declaration =
        std::find_if(mDeclarations.rbegin(), mDeclarations.rend(),
                     [&](const auto& known) { return known.prefix == prefix; });
    return declaration == mDeclarations.rend() ? View_t() : View_t(declaration->uri);
}

void Converter_t::AddAttribute(std::string& text, const XercesString_t& name, const XMLCh* value) {
    Into(text) << u" " << name.c_str() << u"=\"" << XMLFormatter::AttrEscapes
               << (value != nullptr ? value : u"") << XMLFormatter::NoEscapes << u"\"";
}

// In the namespace of GPX 1.1, with the prefixes that the old element declares.
std::string Converter_t::StartTag(View_t name, const xercesc::Attributes& attributes,
                                  std::initializer_list<const char16_t*> kept) {
    std::string tag;
    Into(tag) << u"<" << XercesString_t(LocalName(name)).c_str();
    // The root is the only element on the stack. The rest of the tags are written without a prefix
    // and inherit this default namespace, so it is declared once.
    if (mOpen.size() == 1) {
        AddAttribute(tag, cDeclaration, gcGpx11.uri);
    }
    for (const char16_t* attribute : kept) {
        if (const XMLCh* value = attributes.getValue(attribute)) {
            AddAttribute(tag, attribute, value);
        }
    }
    // Default namespaces are left out, as they would take the element out of that of GPX 1.1.
    // Relies on the element being on the stack already.
    for (std::size_t i = mOpen.back().declarationCount; i < mDeclarations.size(); ++i) {
        if (const auto& [prefix, uri] = mDeclarations[i]; !prefix.empty()) {
            AddAttribute(tag, cDeclaration + (u':' + prefix), uri.c_str());
        }
    }
    return tag;
}

std::string Converter_t::EndTag(View_t name) {
    std::string tag;
    Into(tag) << u"</" << XercesString_t(LocalName(name)).c_str() << u">";
    return tag;
}

void Converter_t::AddContent(const Record_t& record, LongText_t& target) {
    target.Add(record.startTag);
    target.Add(">");
    for (const std::string& value : record.values) {
        target.Add(value);
    }
    if (!record.extensions.empty()) {
        target.Add("<extensions>");
        target.Add(record.extensions);
        target.Add("</extensions>");
    }
}

void Converter_t::AddValue(std::size_t number) {
    // Appends to what is there. Two names in a record give two `name` elements, which validation
    // then refuses, so neither is silently lost.
    XMLFormatter& out = Into(Record().values[number]);
    if (number == cUrl) {
        // Shortens the text in place and ends it with a null, while the string keeps its old size.
        // That is why c_str() is written and not the string by its length.
        xercesc::XMLString::collapseWS(mValue.data());
        out << u"<link href=\"" << XMLFormatter::AttrEscapes << mValue.c_str()
            << XMLFormatter::NoEscapes << u"\"/>";
    } else {
        const XercesString_t name(cValues[number]);
        out << u"<" << name.c_str() << u">" << XMLFormatter::CharEscapes << mValue.c_str()
            << XMLFormatter::NoEscapes << u"</" << name.c_str() << u">";
    }
    mValue.clear();
}

void Converter_t::AddCopy(const XMLCh* name, const xercesc::Attributes& attributes) {
    std::string& text = Record().extensions;
    const std::size_t lengthBefore = text.size();
    // The name keeps its prefix, and the attributes include the element's own declarations, as a
    // copy has to stay as it was.
    Into(text) << u"<" << name;
    for (XMLSize_t i = 0; i < attributes.getLength(); ++i) {
        AddAttribute(text, attributes.getQName(i), attributes.getValue(i));
    }
    // Only the outermost copied element needs this; those inside inherit it. The copy itself is at
    // the top of the stack, so its parent is second from there.
    if (mOpen[mOpen.size() - 2].kind != Kind_t::Copy) {
        AddSurroundings(attributes);
    }
    text += '>';
    Lengthen(text.size() - lengthBefore);
}

// The declarations that the new file lacks around a copied element: the namespace of names without
// a prefix, and those of an old `extensions`.
void Converter_t::AddSurroundings(const xercesc::Attributes& attributes) {
    const auto add = [&](const XercesString_t& name, View_t uri) {
        // A declaration on the element itself takes precedence, and writing the same attribute
        // twice would not be well-formed.
        if (attributes.getValue(name.c_str()) == nullptr) {
            Count(name.size() + uri.size());
            AddAttribute(Record().extensions, name, XercesString_t(uri).c_str());
        }
    };
    add(cDeclaration, NamespaceOf({}));
    const Open_t& parent = mOpen[mOpen.size() - 2];
    if (parent.kind == Kind_t::Extensions) {
        // These are the ones made by the old `extensions` itself. Its tag is written anew without
        // them, so each element copied from it has to bring them along.
        for (std::size_t i = parent.declarationCount; i < mOpen.back().declarationCount; ++i) {
            if (const auto& [prefix, uri] = mDeclarations[i]; !prefix.empty()) {
                add(cDeclaration + (u':' + prefix), uri);
            }
        }
    }
}

// A record is in memory as a whole, and the parser library's own limit doesn't know of that.
void Converter_t::Lengthen(std::size_t length) {
    // Text is counted as it arrives, so an endless record is stopped while it grows and not at its
    // end. A route or track counts without its points, each of which has a count of its own.
    Record().length += length;
    if (Record().length > cLongestRecord) {
        throw xml::Exception_t(__FILE__, __LINE__, L"A record that is too long");
    }
}

}  // namespace

void ConvertGpx10(const std::wstring& from, const std::wstring& to,
                  const thr::CancelRequested_t& cancelled) {
    const xml::Lib_t hold;
    Converter_t converter(cancelled);
    // The whole file is read before the new one is opened, because waypoints may still follow the
    // last track but have to be written first.
    xml::ReadPlainly(from, converter);
    std::ofstream file(base::file::SystemPath(to), std::ios::binary);
    converter.Write(file);
    // Closing writes out what is still buffered, so the test of the stream has to come after it to
    // notice a full disk.
    file.close();
    RequireWritten(file.good(), to);
}

}  // namespace gpxex
