#pragma once

#include <filesystem>
#include <fstream>
#include <string>

#include "GPXEX/schemas.h"
#include "XML/string.h"
#include "plat/utf8.h"

// The command that validates a GPX file with a program that is not ours, as long as the file's path
// follows. Its status is 0 for a valid one. The schemas are listed in a new file of the folder.
inline std::string XmllintCommand(const std::string& folder) {
    std::filesystem::path programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    while (!exists(programs / "resources")) {  // a test lies deeper than a program
        programs = programs.parent_path();
    }
    std::ofstream list(folder + "/all.xsd");
    list << "<schema xmlns='http://www.w3.org/2001/XMLSchema'>";
    for (const gpxex::Schema_t& schema : gpxex::gcSchemas) {
        if (schema.resource != nullptr) {
            list << "<import namespace='" << plat::ReadableUtf8(xml::XercesToWide(schema.uri))
                 << "' schemaLocation='"
                 << (programs / "resources" / plat::ReadableUtf8(schema.resource)).string()
                 << "'/>";
        }
    }
    list << "</schema>";
    return "xmllint --quiet --nonet --noout --stream --schema " + folder + "/all.xsd ";
}
