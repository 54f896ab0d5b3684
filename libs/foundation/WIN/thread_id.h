#pragma once

namespace win {

// Tells threads apart; no two of one process ever have the same, not even one after the other.
unsigned int GetThreadId();

bool IsMainThread();

}  // namespace win
