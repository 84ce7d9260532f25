// session/screens/key_help.h
//
// The help screen: every action that has a key, page by page and by category. And the legend of the map's symbols.
#pragma once

#include <string>
#include <vector>

struct HelpRow {
    std::string keys, label;
};

struct HelpPageText {
    std::string title, page_line;
    std::vector<HelpRow> rows;
};

// Builds the pages from the bindings as they are now, and turns to the first.
void key_HelpOpen();

int key_HelpPageCount();

// Past either end comes the other.
void key_HelpStepPage(bool forward);

const HelpPageText& key_HelpPage();

// The legend or the help, whichever OverlayState shows.
void key_HelpDraw();
void key_MapLegendDraw();
