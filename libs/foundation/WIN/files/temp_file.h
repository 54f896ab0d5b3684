#pragma once

#include <string>

#include "GLO/smart_ptr.h"

namespace win {

// An empty file in the program's folder for temporary files, whose name begins with the prefix. It
// goes with the object, if it is still there. Copies are shared by glo::SmartPtr_t.
//
// If the file cannot be made, whoever opens it finds out.
class SmartTempFile_t : public glo::NonCopyable_t, public glo::RefCounter_t {
public:
    SmartTempFile_t(const std::wstring& prefix, unsigned int /*unused*/)
        : SmartTempFile_t(prefix, {}, 0) {}
    // A suffix is an extension with its "."; when the first name is taken, more follows behind it.
    SmartTempFile_t(const std::wstring& prefix, const std::wstring& suffix,
                    unsigned int /*unused*/);
    ~SmartTempFile_t() override;

    const std::wstring& Path() const { return mPath; }
    static const std::wstring& RootPath();  // where they all lie

private:
    std::wstring mPath;
};

}  // namespace win
