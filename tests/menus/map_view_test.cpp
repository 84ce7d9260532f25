#include "menus/map_view.h"

#include <gtest/gtest.h>

namespace {

struct MapOnAPage : testing::Test {
    MapOnAPage() { window.SetRect({100, 100, 500, 400}); }

    void Mouse(WndCode code, GPoint at, int buttons) {
        MouseMsg message;
        message.at = at;
        message.buttons = buttons;
        mapview_OnMouse(view, window, code, message);
    }

    _Window window;
    MapView view;
};

// The ground under the pointer stays under it, or the player can't find his way on the map.
TEST_F(MapOnAPage, FollowsTheDraggingHand) {
    window.SetScale(1.6f, 1.2f);  // as at 1280 x 720
    Mouse(kWndLeftDown, {200, 200}, 1);
    Mouse(kWndMouseMove, {210, 205}, 1);
    const float pixel = view.zoom * 327.68f / 640 * kFixOne;  // the map has as much ground in one upwards as sideways
    EXPECT_NEAR(view.pan.x, -16 * pixel, 20);
    EXPECT_NEAR(view.pan.y, 6 * pixel, 20);

    const FixVec3 before = view.pan;
    Mouse(kWndMouseMove, {300, 300}, 0);  // the button came up outside the window
    Mouse(kWndMouseMove, {310, 300}, 1);
    EXPECT_EQ(view.pan, before);
    Mouse(kWndLeftDouble, {310, 300}, 1);  // he took hold of it again at once
    Mouse(kWndMouseMove, {320, 300}, 1);
    EXPECT_LT(view.pan.x, before.x);
}

TEST_F(MapOnAPage, ZoomsWithinItsLimits) {
    for (int i = 0; i < 40; ++i) Mouse(kWndWheel, {}, 1);
    EXPECT_EQ(view.zoom, kNearestMap);
    Mouse(kWndRightDown, {400, 200}, 2);
    Mouse(kWndMouseMove, {300, 200}, 2);
    EXPECT_NEAR(view.zoom, kNearestMap * 1.6467f, 0.001f);
    Mouse(kWndMouseMove, {-4000, 200}, 2);
    EXPECT_EQ(view.zoom, kFarthestMap);
}

}  // namespace
