/*
 * Serializes DOM documents through the Xerces serializer into the format target of a stream.
 * Writer_t forwards to WriterImpl_t, which sets up the serializer once and reuses it for each
 * document. Both streams here collect the bytes in memory. Complete runs only after a successful
 * write, and for a file stream that is when the content goes to disk.
 */
#include "XML/writer.h"

#include <xercesc/framework/MemBufFormatTarget.hpp>

#include "XML/error.h"
#include "XML/impl/dom_ls.h"
#include "XML/impl/parser_call.h"
#include "base/string.h"
#include "plat/fs.h"

namespace xml {

class WriterImpl_t {
public:
    WriterImpl_t();
    void Write(OStream_t& output, const DomDocument_t& document);

private:
    // Members are destroyed in reverse order, so the serializer, whose configuration points to
    // mErrors, is released before it. Keep mErrors and mHold declared first.
    DomErrorHandler_t mErrors;
    Lib_t mHold;
    Released_t<xercesc::DOMLSSerializer> mSerializer;
    Released_t<xercesc::DOMLSOutput> mOutput;
};

WriterImpl_t::WriterImpl_t() {
    using xercesc::XMLUni;
    struct Setting_t {
        const XMLCh* name;
        bool value;
    };
    const Setting_t settings[] = {
        {XMLUni::fgDOMWRTSplitCdataSections, false},
        {XMLUni::fgDOMWRTDiscardDefaultContent, false},
        {XMLUni::fgDOMWRTFormatPrettyPrint, true},
        {XMLUni::fgDOMWRTBOM, false},
    };
    CallParser([&] {
        mSerializer.reset(DomLS().createLSSerializer(xercesc::XMLPlatformUtils::fgMemoryManager));
        xercesc::DOMConfiguration& configuration = *mSerializer->getDomConfig();
        configuration.setParameter(XMLUni::fgDOMErrorHandler, &mErrors);
        for (const auto& [name, value] : settings) {
            // setParameter throws for a setting that the serializer doesn't support, so such a
            // setting is skipped.
            if (configuration.canSetParameter(name, value)) {
                configuration.setParameter(name, value);
            }
        }
        mOutput.reset(DomLS().createLSOutput(xercesc::XMLPlatformUtils::fgMemoryManager));
        mOutput->setEncoding(u"UTF-8");
    });
}

void WriterImpl_t::Write(OStream_t& output, const DomDocument_t& document) {
    // Set anew for each call, because mOutput keeps only a pointer to the target and the previous
    // stream may be gone.
    mOutput->setByteStream(&output.OutputTarget());
    const bool isWritten =
        CallParser([&] { return mSerializer->write(document.Get(), mOutput.get()); }, &mErrors);
    if (!isWritten) {
        throw Exception_t(__FILE__, __LINE__, mErrors.Record());
    }
    output.Complete();
}

OStringStream_t::OStringStream_t() : mTarget(new xercesc::MemBufFormatTarget) {}

// Defined here because deleting mTarget needs the complete type, which xerces.h only declares.
OStringStream_t::~OStringStream_t() = default;

xercesc::XMLFormatTarget& OStringStream_t::OutputTarget() {
    return *mTarget;
}

std::string OStringStream_t::Str() const {
    // The buffer holds raw bytes, so its length is passed rather than relying on a terminator.
    return std::string(reinterpret_cast<const char*>(mTarget->getRawBuffer()), mTarget->getLen());
}

void OFileStream_t::Complete() {
    const auto error = plat::fs::WriteFile(base::string::WStrToStr(mPath), mContent.Str());
    if (error) {
        throw Exception_t(
            __FILE__, __LINE__,
            L"Cannot write " + mPath + L": " + base::string::StrToWStr(error.message()));
    }
}

Writer_t::Writer_t() : mImplementation(new WriterImpl_t) {}

Writer_t::~Writer_t() = default;

void Writer_t::Write(OStream_t& output, const DomDocument_t& document) const {
    mImplementation->Write(output, document);
}

}  // namespace xml
