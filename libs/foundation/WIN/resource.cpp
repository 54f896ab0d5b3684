/*
 * Finds the program's own files and reads them as UTF-8, and fills values into texts that were
 * looked up before. A file that cannot be read is reported to the console and the black box before
 * the exception leaves.
 */
#include "WIN/resource.h"

#include <filesystem>

#include "FIL/error.h"
#include "GLO/blackbox.h"
#include "base/log.h"
#include "plat/bundle.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace win {

namespace {

// Where the resource is, or where it should be.
std::string ResourcePath(const std::wstring& name) {
    const plat::Bundle& bundle = plat::Bundle::Main();
    const std::filesystem::path path = plat::ReadableUtf8(name);
    // The comparison is exact, so "a.XSD" is looked up by its whole path.
    const bool isFoundByName = path.extension() == ".xsd" || path.extension() == ".xsl";
    const auto found = isFoundByName ? bundle.FindResource(path.filename()) : bundle.Resource(path);
    // A path is given even when nothing was found, so that reading fails on it and the message can
    // name the place.
    return found.value_or(bundle.ResourceFolder() + "/" + path.string());
}

}  // namespace

std::wstring WResourceString_t::Replace(const std::vector<std::wstring>& values,
                                        const char* sourceFile, unsigned short line) const {
    // Works on a copy, as mText must keep its places for the next call.
    std::wstring text = mText;
    base::string::Replace(text, values, sourceFile, line);
    return text;
}

std::wstring WResourceString_t::Replace(const std::wstring& value, const char* sourceFile,
                                        unsigned short line) const {
    return Replace(std::vector{value}, sourceFile, line);
}

std::string LoadCustomResource(const std::wstring& name) {
    const std::string path = ResourcePath(name);
    std::string content;
    if (const std::error_code error = plat::fs::ReadFile(path, content)) {
        const std::string message =
            "**** Error opening resource " + path + ": " + error.message() + "\n";
        base::system::LogToConsole(base::system::LogLevel::Error, message);
        glo::Blackbox().Add(message);
        throw fil::FileNotFound_t(__FILE__, __LINE__, plat::ReadableWide(path));
    }
    std::wstring text;
    // The wide text is thrown away; the conversion only checks that the content is valid UTF-8.
    return plat::WideFromUtf8(content, text) ? content : std::string();
}

}  // namespace win
