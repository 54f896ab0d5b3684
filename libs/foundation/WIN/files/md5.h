#pragma once

#include <istream>
#include <string>

namespace thr {
class CancelRequested_t;
}

// MD5 sums as 32 hexadecimal digits in lower case. The update server names one for each file, in
// whatever case.
namespace win {

// Told of each block of a file that is read.
class BytesProcessedIntf_t {
public:
    virtual ~BytesProcessedIntf_t() = default;
    virtual void BytesProcessed(unsigned long long /*bytesOfThisBlock*/) {}
};

// The sum of a file. Throws what opening and reading it throws, and glo::Terminate_t when
// cancelled.
std::wstring CreateMD5Sum(const std::wstring& path);
std::wstring CreateMD5Sum(const std::wstring& path, BytesProcessedIntf_t& progress,
                          thr::CancelRequested_t& cancelRequested);
// The sum of what is left in a stream.
std::wstring CreateMD5Sum(std::istream& stream);
// The sum of a text in UTF-8 after ROT13. The usage statistics identify a device this way.
std::wstring Rotate13AndCreateMD5Sum(const std::wstring& text);

}  // namespace win
