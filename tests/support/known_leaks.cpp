// For the leak sanitizer: what libraries of the system keep until the process ends. Linked into the
// test programs and probe.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig.so";
}

// The sanitizer guesses the size of a loaded library's thread-local block from the bytes before it,
// if that block happens to lie 16 bytes into a page. The leak check then crashes on the wrong size.
// It finds these blocks without that guess too.
extern "C" const char* __asan_default_options() {
    return "intercept_tls_get_addr=0";
}
