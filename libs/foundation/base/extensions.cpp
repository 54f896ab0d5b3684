#include "base/extensions.h"

namespace base::containers {

Extensions_t::Extensions_t(const Extensions_t& other) {
    for (const auto& [key, extension] : other.mExtensions) {
        mExtensions.emplace(key, extension->Clone());
    }
}

Extensions_t& Extensions_t::operator=(const Extensions_t& other) {
    mExtensions = Extensions_t(other).mExtensions;
    return *this;
}

void Extensions_t::AddOrReplaceExtension(const char* identifier,
                                         std::shared_ptr<Extension_t> extension,
                                         unsigned int index) {
    mExtensions[{identifier, index}] = std::move(extension);
}

}  // namespace base::containers
