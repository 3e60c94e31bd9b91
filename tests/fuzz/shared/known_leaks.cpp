// The library that finds fonts loses a few bytes of its own settings, once: that would end each run at its start.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig"; }
