#include <cstdio>

#include "base/metadata.h"
#include "base/shutdown.h"
#include "plat/crash.h"
#include "plat/utf8.h"

int main() {
    const auto& application = base::system::AppMetaData();
    plat::crash::Install(plat::ReadableUtf8(application.productName));
    std::printf("%s %s\n", plat::ReadableUtf8(application.productName).c_str(),
                plat::ReadableUtf8(application.FormattedVersion()).c_str());
    base::system::ShutDown();
}
