#include "WIN/files/found_file.h"

namespace win {

void FoundFile_t::Open(const std::wstring& path) {
    mFound.Open(path);
}

FoundFile_t& FoundFile_t::operator++() {
    ++mFound;
    return *this;
}

std::uint64_t FoundFile_t::Size() const {
    return static_cast<std::uint64_t>(mFound.Size());
}

glo::Time_t FoundFile_t::ModificationDate() const {
    return glo::Time_t(static_cast<long>(mFound.ModificationDate()));
}

glo::Optional_t<glo::Time_t> FoundFile_t::CreationDate() const {
    return glo::Time_t(static_cast<long>(mFound.CreationDate().value_or(0)));
}

}  // namespace win
