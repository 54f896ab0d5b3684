#pragma once

#include <string>

namespace tui {

// The text lines of a progress display, from top to bottom.
inline constexpr int gcPhaseLine = 5881;
inline constexpr int gcResultLine = 5882;
inline constexpr int gcProgressLine = 5883;

// Shows how far an operation is: a title, lines of text from gcPhaseLine on, and a percentage.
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
