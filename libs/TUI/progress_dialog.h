#pragma once

#include <string>

namespace tui {

// Shows how far an operation is: a title, the text lines 5881 to 5883 from top to bottom, and a
// percentage.
class ProgressDlgIntf_t {
public:
    virtual ~ProgressDlgIntf_t() = default;

    virtual void SetItemText(int line, const std::wstring& text) = 0;
    virtual void SetPercent(unsigned int percent) = 0;
    virtual void SetTitle(const std::wstring& title) = 0;

    virtual void Begin() = 0;  // an operation of several steps starts
    virtual void Mark() = 0;   // one of its steps is done
    virtual void End() = 0;
};

}  // namespace tui
