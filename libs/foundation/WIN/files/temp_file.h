#pragma once

#include <string>

#include "GLO/smart_ptr.h"

namespace win {

// An empty file in the program's folder for temporary files, whose name begins with the prefix. The
// destructor removes it, if it is still there. Copies are shared by glo::SmartPtr_t.
//
// The constructor does not report a failure; opening the file then fails.
class SmartTempFile_t : public glo::NonCopyable_t, public glo::RefCounter_t {
public:
    SmartTempFile_t(const std::wstring& prefix, unsigned int /*unused*/)
        : SmartTempFile_t(prefix, {}, 0) {}
    // A suffix is an extension with its "."; when that name is taken, further characters are
    // appended after the suffix.
    SmartTempFile_t(const std::wstring& prefix, const std::wstring& suffix,
                    unsigned int /*unused*/);
    ~SmartTempFile_t() override;

    const std::wstring& Path() const { return mPath; }
    static const std::wstring& RootPath();  // where they all lie

private:
    std::wstring mPath;
};

}  // namespace win
