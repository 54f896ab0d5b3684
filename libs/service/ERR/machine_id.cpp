#include "ERR/machine_id.h"

#include <sstream>

#include "ERR/registry.h"
#include "GLO/text.h"
#include "WIN/files/md5.h"
#include "WIN/system_info.h"
#include "plat/machine.h"
#include "plat/network.h"
#include "plat/utf8.h"

namespace err {

namespace {

std::wstring Digest(const std::string& text) {
    std::istringstream input(text);
    return win::CreateMD5Sum(input);
}

}  // namespace

std::wstring MachineUid() {
    const std::wstring host = plat::ReadableWide(plat::HostName());
    const std::wstring suffix = InternalDomainSuffix();
    if (!suffix.empty() && host.ends_with(suffix)) {
        return host;
    }
    if (const std::string number = plat::machine::SerialNumber(); !number.empty()) {
        return glo::toupperstr(Digest(number));
    }
    if (const std::string address = plat::HardwareAddress(); !address.empty()) {
        return Digest(address);
    }
    return plat::ReadableWide(win::CreateGUID());
}

}  // namespace err
