// For the leak sanitizer: what libraries of the system keep until the process ends. Linked into the
// test programs and probe.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig.so";
}
