#include "BIN/istream.h"

#include <algorithm>

#include "GLO/text.h"

namespace bin {

namespace {

// What is stored in another form than it is used.
template <typename Stored>
Stored Read(istream& in) {
    Stored stored{};
    in >> stored;
    return stored;
}

}  // namespace

istream& istream::read(void* buffer, std::uint64_t count) {
    const std::uint64_t available = std::min(count, RemainingSize());
    BinInput(buffer, available);
    mGcount = fail() ? 0 : available;
    return *this;
}

int istream::get() {
    return Read<unsigned char>(*this);
}

istream& operator>>(istream& in, bool& value) {
    const auto stored = Read<unsigned char>(in);
    value = in.fail() ? value : stored != 0;
    return in;
}

istream& operator>>(istream& in, std::string& text) {
    std::string stored;
    in.StringInput(stored);
    if (!in.fail()) {
        text = std::move(stored);
    }
    return in;
}

istream& operator>>(istream& in, std::wstring& text) {
    const unsigned int encoding = in.encodingg().GetValue();
    const auto stored = Read<std::string>(in);
    if (!in.fail()) {
        text = glo::wstring(stored, encoding);
    }
    return in;
}

istream& operator>>(istream& in, glo::Time_t& time) {
    const int seconds = Read<int>(in);
    time = in.fail() ? time : glo::Time_t(seconds);
    return in;
}

}  // namespace bin
