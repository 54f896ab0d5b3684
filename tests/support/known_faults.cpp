// What the sanitizers report of the system's libraries. Linked into the test programs,
// probe and the emulated devices.

// What these keep until the process ends.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig.so";
}

// What they share between threads. The sanitizer doesn't see how they lock it.
extern "C" const char* __tsan_default_suppressions() {
    return "called_from_lib:libQt6Core.so\n"
           "called_from_lib:libQt6Gui.so\n"
           "called_from_lib:libQt6XcbQpa.so\n"
           "called_from_lib:libxcb.so\n"
           "called_from_lib:libglib-2.0.so\n"
           "called_from_lib:libgobject-2.0.so\n"
           "called_from_lib:libgio-2.0.so\n"
           "called_from_lib:libharfbuzz.so\n"
           "called_from_lib:libumockdev.so\n";
}

// The address sanitizer guesses the size of a loaded library's thread-local block from the bytes
// before it, if that block happens to lie 16 bytes into a page. The leak check then crashes on the
// wrong size. It finds these blocks without that guess too.
extern "C" const char* __asan_default_options() {
    return "intercept_tls_get_addr=0";
}
