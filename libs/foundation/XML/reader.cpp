/*
 * Reads documents into trees, checked against schemas from the program's resources. An input
 * stream owns the source of the text; the reader turns namespaces into a list of schemas, loads
 * these into the parser as grammars, parses, and keeps the tree only if no error was recorded. A
 * second, much shorter way serves the questions about a file's root element: a streaming parser
 * that stops at the first element, with every failure taken as "no XML".
 */
#include "XML/reader.h"

#include <algorithm>
#include <iterator>
#include <xercesc/framework/LocalFileInputSource.hpp>
#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/framework/Wrapper4InputSource.hpp>
#include <xercesc/framework/XMLPScanToken.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>
#include <xercesc/validators/common/Grammar.hpp>

#include "WIN/resource.h"
#include "XML/error.h"
#include "XML/impl/dom_ls.h"
#include "XML/impl/parser_call.h"
#include "XML/impl/part_parser.h"
#include "XML/impl/stream_parser.h"
#include "base/except.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace xml {

namespace {

using xercesc::XMLUni;

// Answers every reference to something outside the document. A null result would make the parser
// open the address by itself, so there must be an input each time. The parser owns it and deletes
// it.
class LSResourceResolver_t : public xercesc::DOMLSResourceResolver {
public:
    xercesc::DOMLSInput* resolveResource(const XMLCh* /*type*/, const XMLCh* /*nameSpace*/,
                                         const XMLCh* /*publicId*/, const XMLCh* systemId,
                                         const XMLCh* /*baseUri*/) override {
        return new xercesc::Wrapper4InputSource(new EmptyInputSource_t(systemId));
    }
};

// What a file tells before its content.
struct Start_t {
    // Kept apart from the namespace, because a root element without a namespace leaves that unset
    // as well.
    bool hasRoot = false;
    OptXercesString_t rootNamespace;
};

class StartHandler_t : public xercesc::DefaultHandler {
public:
    explicit StartHandler_t(Start_t& start) : mStart(&start) {}
    void startElement(const XMLCh* uri, const XMLCh* /*localName*/, const XMLCh* /*name*/,
                      const xercesc::Attributes& /*attributes*/) override {
        // The parser gives an empty text, not null, for an element without a namespace.
        if (*uri != 0) {
            mStart->rootNamespace = uri;
        }
        mStart->hasRoot = true;
    }

private:
    Start_t* mStart;
};

// Reads a file up to its first element. Whatever the parser library throws on the way passes.
void ParseStart(const std::wstring& path, Start_t& start) {
    StreamParser_t parser;
    StartHandler_t handler(start);
    // Without this the handler would get no namespace for the root element.
    parser.setFeature(XMLUni::fgSAX2CoreNameSpaces, true);
    parser.setContentHandler(&handler);
    const xercesc::LocalFileInputSource file(ReadablePath(path).c_str());
    xercesc::XMLPScanToken position;
    if (!parser.parseFirst(file, position)) {
        return;
    }
    // Each call reads one more piece of the file. The loop ends at the first element, when the
    // handler sets `hasRoot`, or when there is nothing more to read.
    while (!start.hasRoot && parser.parseNext(position)) {
    }
    // Ends the unfinished parse, which lets go of the file.
    parser.parseReset(position);
}

Start_t StartOf(const std::wstring& path) {
    // Declared outside the `try`, so that what the handler has noted survives an exception.
    // `Lib_t` is inside, as its constructor may throw too.
    Start_t start;
    try {
        const Lib_t hold;
        ParseStart(path, start);
    } catch (...) {  // no XML, or not as far as its root element
    }
    return start;
}

// The list follows the order of the map, that is, sorted by name. Where an import needs another
// order, callers pass a `SchemaList_t` themselves. No namespaces give an empty list, which
// `ReaderImpl_t::Read` takes as reading without schemas.
SchemaList_t SchemasOf(const Namespaces_t& namespaces) {
    SchemaList_t schemas;
    for (const auto& [name, classes] : namespaces) {
        schemas.emplace_back(name, classes.schema);
    }
    return schemas;
}

}  // namespace

class ReaderImpl_t {
public:
    explicit ReaderImpl_t(const Part_t* root = nullptr,
                          const thr::CancelRequested_t* cancelled = nullptr);

    void Read(xercesc::DOMLSInput& input, const SchemaList_t& schemas);
    void Reset();
    DomDocument_t& Document() { return mDocument; }

private:
    void Set(const XMLCh* parameter, bool value);
    void Set(const XMLCh* parameter, const void* value);
    void ValidateWith(const SchemaList_t& schemas);
    xercesc::DOMDocument* Parse(xercesc::DOMLSInput& input);

    // The order of the members matters, as they are destroyed from the last to the first. The
    // library must outlive the parser and the document, and the parser holds plain pointers to the
    // error handler, the resolver and the entity limit, so these must outlive it.
    Lib_t mHold;
    DomErrorHandler_t mErrors;
    LSResourceResolver_t mResolver;
    EntityLimit_t mEntityLimit;
    Released_t<xercesc::DOMLSParser> mParser;
    DomDocument_t mDocument;
};

ReaderImpl_t::ReaderImpl_t(const Part_t* root, const thr::CancelRequested_t* cancelled) {
    mParser.reset(CallParser([&] {
        return new (xercesc::XMLPlatformUtils::fgMemoryManager) PartParser_t(root, cancelled);
    }));
    Set(XMLUni::fgDOMErrorHandler, &mErrors);
    Set(XMLUni::fgDOMResourceResolver, &mResolver);
    Set(XMLUni::fgXercesSecurityManager, &mEntityLimit);
    Set(XMLUni::fgDOMComments, false);
    // Makes the tree ours. Otherwise the parser would own it and free it with its pool, while
    // `mDocument` still points to it.
    Set(XMLUni::fgXercesUserAdoptsDOMDocument, true);
    Set(XMLUni::fgDOMNamespaces, true);
}

void ReaderImpl_t::Set(const XMLCh* parameter, bool value) {
    CallParser([&] { mParser->getDomConfig()->setParameter(parameter, value); });
}

// Data pointers such as `&mErrors` or `u""` come here and not to the overload for `bool`, since
// C++ prefers the conversion to `const void*`.
void ReaderImpl_t::Set(const XMLCh* parameter, const void* value) {
    CallParser([&] { mParser->getDomConfig()->setParameter(parameter, value); });
}

// The old tree must go first: `Reset` lets go of the document without freeing it, so in the other
// order it would stay in memory. The parser and its settings are used again for each document.
void ReaderImpl_t::Read(xercesc::DOMLSInput& input, const SchemaList_t& schemas) {
    mDocument.Reset(nullptr);
    Reset();
    if (schemas.empty()) {
        Set(XMLUni::fgDOMValidateIfSchema, true);
    } else {
        ValidateWith(schemas);
    }
    mDocument.Reset(Parse(input));
}

void ReaderImpl_t::Reset() {
    CallParser([&] { mParser->resetDocumentPool(); });
    mDocument.Release();
}

// Sets up strict validation, then fills an emptied grammar pool from the list, in its order. An
// imported schema has to come before those that import it.
void ReaderImpl_t::ValidateWith(const SchemaList_t& schemas) {
    Set(XMLUni::fgDOMValidate, true);
    Set(XMLUni::fgXercesSchema, true);
    Set(XMLUni::fgXercesSchemaFullChecking, true);
    // Leaves out white space between elements where the schema allows only elements, so the tree
    // has no text nodes for indentation.
    Set(XMLUni::fgDOMElementContentWhitespace, false);
    // Makes the parser take the grammars loaded below, whatever schema locations the document
    // names.
    Set(XMLUni::fgXercesUseCachedGrammarInParse, true);
    Set(XMLUni::fgXercesCacheGrammarFromParse, true);
    Set(XMLUni::fgDOMDatatypeNormalization, true);
    // Drops the grammars of an earlier document, which may have had other schemas.
    CallParser([&] { mParser->resetCachedGrammarPool(); });
    for (const auto& [name, schema] : schemas) {
        IResourceStream_t input(schema);
        CallParser([&] {
            // The last argument puts the grammar into the pool, where later schemas and the
            // document find it.
            mParser->loadGrammar(&input.InputSource(), xercesc::Grammar::SchemaGrammarType, true);
        });
        // A faulty schema shows up in the error handler, so this is checked after each one, while
        // the name of its file is still known for the message.
        if (mErrors.ErrorSeen()) {
            throw ParseException_t(__FILE__, __LINE__, schema.file + (L": " + mErrors.Record()));
        }
        if (name.empty()) {
            Set(XMLUni::fgXercesSchemaExternalNoNameSpaceSchemaLocation, u"");
        }
    }
}

xercesc::DOMDocument* ReaderImpl_t::Parse(xercesc::DOMLSInput& input) {
    // Holds the tree at once, so that it is released if one of the checks below throws.
    Released_t<xercesc::DOMDocument> document(
        CallParser([&] { return mParser->parse(&input); }, &mErrors));
    // Nothing here clears the recorded errors, so after one failure each later `Read` ends here or
    // in `ValidateWith`.
    if (mErrors.ErrorSeen()) {
        throw ParseException_t(__FILE__, __LINE__, mErrors.Record());
    }
    // Without a recorded error there must be a root element; its absence is treated as a broken
    // assumption of the program, not as a damaged document.
    if (!document || document->getDocumentElement() == nullptr) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    return document.release();
}

void IStream_t::AddNamespaces(const Namespaces_t& namespaces) {
    mNamespaces.insert(namespaces.begin(), namespaces.end());
}

IFileStream_t::IFileStream_t(const std::wstring& path, Namespaces_t namespaces)
    : IStream_t(std::move(namespaces)), mInput(CallParser([&] {
          // The wrapper adopts the inner source and deletes it along with itself.
          return new xercesc::Wrapper4InputSource(
              new xercesc::LocalFileInputSource(ReadablePath(path).c_str()));
      })) {}

IFileStream_t::~IFileStream_t() = default;

xercesc::DOMLSInput& IFileStream_t::InputSource() {
    return *mInput;
}

// The source refers to the bytes of `mText` without copying them. So `mText` must be declared
// before `mInput`, which is then made later and destroyed earlier, and must not change afterwards.
IStringStream_t::IStringStream_t(std::string text, Namespaces_t namespaces)
    : IStream_t(std::move(namespaces)),
      mText(std::move(text)),
      mInput(new xercesc::Wrapper4InputSource(new xercesc::MemBufInputSource(
          reinterpret_cast<const XMLByte*>(mText.data()), mText.size(), "String Stream"))) {}

IStringStream_t::~IStringStream_t() = default;

xercesc::DOMLSInput& IStringStream_t::InputSource() {
    return *mInput;
}

IResourceStream_t::IResourceStream_t(const Schema_t& schema)
    : IStringStream_t(win::LoadCustomResource(schema.file)) {}

Reader_t::Reader_t(xercesc::DOMLSInput& input, const Namespaces_t& namespaces)
    : Reader_t(input, SchemasOf(namespaces)) {}

Reader_t::Reader_t(xercesc::DOMLSInput& input, const SchemaList_t& schemas)
    : mImplementation(new ReaderImpl_t) {
    mImplementation->Read(input, schemas);
}

Reader_t::Reader_t(xercesc::DOMLSInput& input, const SchemaList_t& schemas, const Part_t& root,
                   const thr::CancelRequested_t& cancelled)
    : mImplementation(new ReaderImpl_t(&root, &cancelled)) {
    base::Assert(!schemas.empty());
    mImplementation->Read(input, schemas);
}

Reader_t::~Reader_t() = default;

void Reader_t::Read(xercesc::DOMLSInput& input, const Namespaces_t& namespaces) {
    mImplementation->Read(input, SchemasOf(namespaces));
}

DomElement_t Reader_t::Node() const {
    return mImplementation->Document().RootElement();
}

DomDocument_t* Reader_t::Document() {
    return &mImplementation->Document();
}

glo::Optional_t<unsigned int> Reader_t::Encoding() const {
    return mImplementation->Document().Encoding();
}

void Reader_t::Reset() {
    mImplementation->Reset();
}

OptXercesString_t RootNamespace(const std::wstring& path) {
    return StartOf(path).rootNamespace;
}

bool IsXmlFile(const std::wstring& path) {
    return StartOf(path).hasRoot;
}

// Answers both questions from one pass over the file. `rootNamespace` is overwritten in any case,
// with none if the file is no XML.
bool IsXmlFile(const std::wstring& path, OptXercesString_t& rootNamespace) {
    const Start_t start = StartOf(path);
    rootNamespace = start.rootNamespace;
    return start.hasRoot;
}

}  // namespace xml
