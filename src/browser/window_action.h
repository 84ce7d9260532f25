// browser/window_action.h
//
// What a window does by itself: its ACTION elements. Most run when it is clicked, the one written last first.
#pragma once

#include <string>

#include "browser/appearance.h"

struct _WindowAction {
    enum Type {
        kNone,
        kScreen,
        kWindow,
        kUrl,
        kFormPost,
        kLoadServers,
        kLoadAndPingServers,
        kFilterText,    // run by an edit window while one types
        kFilterNumber,  // the same
        kPingServers,
        kJoinServer,
        kTab,  // run by the TAB key
        kPopScreen,
        kAppMessage,
        kSearchLan,
        kJoinLan,
        kPageData,
        kGopher  // made by the gopher window only
    };
    enum Test { kLess, kLessEqual, kEqual, kGreaterEqual, kGreater };
    enum Deed { kNoDeed, kHide, kShow, kEnable, kDisable };

    Type type = kNone;
    std::string text;
    std::string file;
    std::string field;   // FIELD, SOURCE or NAME
    std::string fourth;  // of the gopher window
    Test test = kLess;
    Deed deed = kNoDeed;
    int target_form = 0;
    bool external_browser = false;
    bool toggle = false;

    int FieldNumber() const;  // the field as a decimal number
};

_WindowAction wnd_ReadAction(const MarkupNode& element, PageOrigin origin);
