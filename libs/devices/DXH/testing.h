#pragma once

#include <gtest/gtest.h>

#include <string>

#include "TUI/message_box.h"
#include "plat/maker.h"

// For the tests of transfers.
namespace dxh::testing {

// The warnings that the user was shown, one after another.
struct KeptMessages_t : tui::MessageBoxIntf_t {
    int Ask(const std::wstring& message, std::uint32_t flags) override {
        EXPECT_EQ(flags, tui::gcWarning);
        text += message;
        return 0;
    }

    std::wstring text;
};

// The description file of Model X, unit 77. The data types are `DataType` elements.
inline std::string DescriptionFile(const std::string& dataTypes) {
    return std::string("<Device xmlns='http://") + plat::maker::gcSchemaHost +
           "/xmlschemas/BrelkoDevice/v2'><Model><PartNumber>006-B0412-00</PartNumber>"
           "<SoftwareVersion>420</SoftwareVersion><Description>Model X (Europe)</Description>"
           "</Model><Id>77</Id><MassStorageMode>" +
           dataTypes + "</MassStorageMode></Device>";
}

// One format of a kind of data. The direction is "InputToUnit", "OutputFromUnit" or "InputOutput".
inline std::string DataType(const std::string& name, const std::string& format,
                            const std::string& folder, const std::string& baseName,
                            const std::string& extension, const std::string& direction) {
    return "<DataType><Name>" + name + "</Name><File><Specification><Identifier>" + format +
           "</Identifier></Specification><Location><Path>" + folder + "</Path><BaseName>" +
           baseName + "</BaseName><FileExtension>" + extension +
           "</FileExtension></Location><TransferDirection>" + direction +
           "</TransferDirection></File></DataType>";
}

inline std::string Replaced(std::string text, const std::string& old,
                            const std::string& replacement) {
    return text.replace(text.find(old), old.size(), replacement);
}

}  // namespace dxh::testing
