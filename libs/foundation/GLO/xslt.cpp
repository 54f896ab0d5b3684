/*
 * Transforms XML files by running xsltproc on temporary copies of the document and the style
 * sheet. The TransformXmlFile functions fetch the sheet's text, from a resource or a file URL, and
 * hand it to GLOXmlTransformer::transformXmlFile, which prepares the copies, runs the processor
 * and reduces its exit status to a Result_t. ThrowFailure then turns that result into an
 * exception. The in-place form goes through a temporary result and replaces the original last.
 */
#include "GLO/xslt.h"

#include <sstream>
#include <vector>

#include "GLO/text.h"
#include "GLO/uri.h"
#include "WIN/debug_server.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/temp_file.h"
#include "WIN/resource.h"
#include "XML/error.h"
#include "XML/plain_copy.h"
#include "base/files/file_error.h"
#include "base/files/path.h"
#include "base/string.h"
#include "plat/fs.h"
#include "plat/process.h"
#include "plat/utf8.h"

namespace glo {

namespace {

using base::string::WStrToStr;

// The processor looks for the quotes of a text by itself, and refuses one that holds both kinds.
// That one is put together by an expression: concat('it', "'", 's "1+1"').
std::string JoinedText(const std::string& text) {
    // An XPath 1.0 literal cannot escape its own quote, so each apostrophe closes the literal,
    // becomes an argument in double quotes and opens the next literal. An apostrophe at either end
    // leaves an empty literal there, which adds nothing. The caller passes texts with at least one
    // apostrophe, so concat gets the two or more arguments that it requires.
    std::string parts = "'";
    for (const char letter : text) {
        parts += letter == '\'' ? "', \"'\", '" : std::string(1, letter);
    }
    return "concat(" + parts + "')";
}

void AddParameter(std::vector<std::string>& command, const std::string& name,
                  const std::string& text) {
    // "--param" takes an XPath expression and "--stringparam" a plain text. A text with one kind
    // of quote, or none, can go as it is.
    const bool hasBothQuotes = text.find('\'') != text.npos && text.find('"') != text.npos;
    command.push_back(hasBothQuotes ? "--param" : "--stringparam");
    command.push_back(name);
    command.push_back(hasBothQuotes ? JoinedText(text) : text);
}

// The processor takes this path for an address, and undoes escapes in it if there is nothing else
// that an address may not hold. So all is escaped.
std::string OutputPath(const std::wstring& path) {
    // Slashes are escaped along with the rest and then restored, as they separate the folders:
    // "/tmp/a b%.xml" becomes "/tmp/a%20b%25.xml".
    const std::wstring escaped = base::network::UriEncodeParam(path);
    return WStrToStr(StrReplaceOccurrences(escaped, L"%2F", L"/"));
}

std::vector<std::string> Command(const std::wstring& from, const std::wstring& to,
                                 const std::wstring& sheet, const XsltParameters_t& parameters) {
    std::vector<std::string> command = {"/usr/bin/xsltproc"};
    for (const auto& [name, text] : parameters) {
        AddParameter(command, WStrToStr(name), WStrToStr(text));
    }
    // The processor reads the first file name as the sheet and what follows as documents, so the
    // order of the last two matters. "--nonet" forbids fetching over the network, and "--novalid"
    // skips loading the DTD.
    const std::string rest[] = {"--nonet",  "--novalid",    "--maxdepth",     "10000",
                                "--output", OutputPath(to), WStrToStr(sheet), WStrToStr(from)};
    command.insert(command.end(), std::begin(rest), std::end(rest));
    return command;
}

constexpr int cCannotWrite = 11;  // the processor's own status for it

int RunProcessor(const std::vector<std::string>& command, const std::wstring& to) {
    // A bare file name has no directory part and goes to the working directory, so there is no
    // folder to check.
    const std::wstring folder = base::file::PathComponents_t(to).directory;
    if (!folder.empty() && !win::DirectoryExists(folder)) {  // the processor would make it
        return cCannotWrite;
    }
    // The value is not 0, so a run that sets no status counts as failed.
    int status = 127;  // what a shell says of a program that is missing
    plat::RunProgram(command, status);
    return status;
}

void LogFailure(int status, const std::wstring& from, const std::wstring& to,
                std::size_t sheetLength, std::size_t parameterCount) {
    std::wostringstream text;
    // The classic locale keeps the numbers free of digit grouping.
    text.imbue(std::locale::classic());
    text << L"GLO_XmlTransformer.transform NSTask failed for xsltproc. "
         << L"\n xsltproc returnCode: " << status << L"\n aInputXmlFile: " << from
         << L"\n aOutputFile: " << to << L"\n aXslString.length() " << sheetLength
         << L"\n aXsltParameters.size: " << parameterCount << L"\n";
    win::DebugServer().PrintStr(text.str().c_str());
}

void ThrowFailure(int result, const std::wstring& from, const std::wstring& to) {
    // The exception names the file at fault: the output when it cannot be written, otherwise the
    // input. Codes without a case of their own count as a general failure.
    switch (result) {
        case GLOXmlTransformer::Done:
            return;
        case GLOXmlTransformer::CannotWrite:
            throw XsltException_t(to, __FILE__, __LINE__);
        case GLOXmlTransformer::OutOfMemory:
            throw XsltOutOfMemoryException_t(from, __FILE__, __LINE__);
        default:
            throw XsltException_t(from, __FILE__, __LINE__);
    }
}

std::wstring SheetAt(const std::wstring& url) {
    std::string content;
    std::wstring sheet;
    const std::wstring path = DecodeUri(url);
    // ReadFile gives a true value on failure, so the conversion runs just after a successful read.
    // Both failures report the URL as the caller gave it, not the decoded path.
    if (plat::fs::ReadFile(WStrToStr(path), content) || !plat::WideFromUtf8(content, sheet)) {
        throw base::file::Exception_t(__FILE__, __LINE__, url);
    }
    return sheet;
}

}  // namespace

void TransformXmlFile(const std::wstring& from, const std::wstring& to, const XsltSheet_t& sheet) {
    const std::wstring text = plat::ReadableWide(win::LoadCustomResource(sheet.second));
    ThrowFailure(GLOXmlTransformer::transformXmlFile(from, to, text, {}), from, to);
}

void TransformXmlFile(const std::wstring& path, const XsltSheet_t& sheet) {
    const win::SmartTempFile_t result(L"tmp", 0);
    // The original is not written to here; if this throws, it has not been touched.
    TransformXmlFile(path, result.Path(), sheet);
    plat::fs::Status status;
    // GetStatus gives a false value on success. The mode is set before the replacement, so that
    // the file does not appear under its final name with the temporary file's permissions. If the
    // status cannot be read, the transformation still goes on.
    if (!plat::fs::GetStatus(WStrToStr(path), status)) {  // the new file is for the same readers
        plat::fs::SetMode(WStrToStr(result.Path()), status.mode);
    }
    if (!win::ReplaceFile(result.Path(), path)) {
        throw XsltException_t(path, __FILE__, __LINE__);
    }
}

void TransformXmlFile(const std::wstring& from, const std::wstring& to,
                      const std::wstring& sheetUrl, const XsltParameters_t& parameters) {
    // The sheet is loaded before the transformation starts, so an unreadable one throws before any
    // process runs.
    ThrowFailure(GLOXmlTransformer::transformXmlFile(from, to, SheetAt(sheetUrl), parameters), from,
                 to);
}

}  // namespace glo

int GLOXmlTransformer::transformXmlFile(const std::wstring& from, const std::wstring& to,
                                        const std::wstring& sheetText,
                                        const glo::XsltParameters_t& parameters) {
    // Both temporary files are locals of this function, so their objects outlive the processor's
    // run, which reads them by path.
    const win::SmartTempFile_t input(L"tempXslt", 0);
    try {
        // The processor is given this copy and not the original. A parse failure ends here as
        // Failed, without LogFailure; exceptions of other types pass through to the caller.
        xml::WritePlainCopy(from, input.Path());
    } catch (const xml::Exception_t&) {  // its reason is in the log
        return Failed;
    }
    const win::SmartTempFile_t sheet(L"tempXslt", 0);
    plat::fs::WriteFile(glo::WStrToStr(sheet.Path()), glo::WStrToStr(sheetText));
    const int status =
        glo::RunProcessor(glo::Command(input.Path(), to, sheet.Path(), parameters), to);
    if (status == 0) {
        return Done;
    }
    glo::LogFailure(status, from, to, sheetText.size(), parameters.size());
    // This status comes from the processor itself or from RunProcessor, when the output folder is
    // missing. Both make ThrowFailure name the output file.
    return status == glo::cCannotWrite ? CannotWrite : Failed;
}
