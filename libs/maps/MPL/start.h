#pragma once

namespace mpl {

// Call it at the start of a program that opens maps, before other threads run. It teaches the
// library how installed products lie on the disk, answers the registry's questions about maps, and
// lets the process hold as many open files as the system allows. Further calls do nothing.
void Start();

}  // namespace mpl
