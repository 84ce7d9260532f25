// stubs/browser.cpp
//
// Stands in for browser/ until it is built.
#include "browser/external_url.h"
#include "browser/word_filter.h"

void wordfilter_Load(const char*) {}
void mnu_LaunchPendingURL() {}
