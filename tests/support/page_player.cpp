// tests/support/page_player.cpp
#include "tests/support/page_player.h"

#include <cmath>
#include <cstdlib>

#include "core/text/text.h"
#include "platform/message.h"
#include "session/input/mouse.h"
#include "tests/support/test_device.h"
#include "tests/support/test_font.h"
#include "tools/screens/font_writer.h"

namespace {

const char* const g_pictures = std::getenv("GALESWORN_PICTURES");

}  // namespace

std::string At(int left, int top, int right, int bottom) {
    return text_Format("<POSITION><LEFT>%d</LEFT><TOP>%d</TOP><RIGHT>%d</RIGHT><BOTTOM>%d</BOTTOM></POSITION>",
                       {left, top, right, bottom});
}

PagePlayer::PagePlayer(std::string_view windows, const PageStage& stage)
    : folder(stage.sample_game ? std::make_unique<SampleGame>() : std::make_unique<ScratchFolder>()),
      glib(stage.for_pictures && g_pictures ? test::Drawing::OpenGL : test::Drawing::Recorded, stage.display) {
    folder->Put("test.fnt", EncodeFont(test::TestFontData()));
    MouseState = {};
    menu_ = mnu_Create(stage.display.width, stage.display.height, "3", stage.flags);
    if (stage.sample_game) menu_->LoadDefines("menu_style.mns");
    const std::string page = "<SCREEN><NAME>page</NAME><WINDOW TYPE=PANEL NAME=panel>" + At(0, 0, 800, 600) +
                             "<FONT><NAME>test</NAME><DEFAULT_FG>FFE0E0E0</DEFAULT_FG></FONT>" + std::string(windows) +
                             "</WINDOW></SCREEN>";
    EXPECT_TRUE(menu_->LoadPageText(page, {}, stage.origin));
    menu_->SetScreen("page");
    const WndHandler hear = [](WndCode, const WndMsg& message, intptr_t player) {
        std::string& heard = reinterpret_cast<PagePlayer*>(player)->heard_;
        heard.append(heard.empty() ? "" : " ").append(message.name);
    };
    menu_->AddHandler("page", {}, WndMask(kWndActivate), hear, reinterpret_cast<intptr_t>(this));
    Frame();
}

PagePlayer::~PagePlayer() { mnu_Destroy(menu_); }

void PagePlayer::MoveTo(GPoint at) {
    const GPointF scale = menu_->GetScale();
    MouseState.x = static_cast<int>(std::ceil(static_cast<float>(at.x) * scale.x));
    MouseState.y = static_cast<int>(std::ceil(static_cast<float>(at.y) * scale.y));
    menu_->OnMouse(static_cast<uint32_t>(PlMessageId::kMouseMove));
}

void PagePlayer::Press() {
    MouseState.buttons = kMouseWordLeft;
    menu_->OnMouse(static_cast<uint32_t>(PlMessageId::kLeftDown));
}

void PagePlayer::Release() {
    MouseState.buttons = 0;
    menu_->OnMouse(static_cast<uint32_t>(PlMessageId::kLeftUp));
}

void PagePlayer::DoubleClick(GPoint at) {
    Click(at);
    MouseState.buttons = kMouseWordLeft;
    menu_->OnMouse(static_cast<uint32_t>(PlMessageId::kLeftDoubleClick));
    Release();
    Frame(2);
}

void PagePlayer::Key(int key) { menu_->OnKey(static_cast<uint32_t>(PlMessageId::kKeyDown), key, 1); }

void PagePlayer::Type(std::string_view text) {
    for (const char character : text) {
        menu_->OnKey(static_cast<uint32_t>(PlMessageId::kChar), static_cast<uint8_t>(character), 1);
    }
}

void PagePlayer::Frame(int count) {
    for (int i = 0; i < count; ++i) menu_->Update();
}

// A press and a release between two frames are a click too: the first update sees the press, the second the release.
void PagePlayer::Click(GPoint at) {
    MoveTo(at);
    Press();
    Release();
    Frame(2);
}

void PagePlayer::ClickOn(std::string_view name) {
    const WndRect place = Get(name).ScreenRect();
    Click({(place.left + place.right) / 2, (place.top + place.bottom) / 2});
}

std::string PagePlayer::Heard() { return std::exchange(heard_, {}); }

void PagePlayer::Draw() {
    glib.BeginFrame();
    glib.calls.draws.clear();
    menu_->Draw();
    GLib::EndScene();
}

std::string PagePlayer::Drawn() {
    Draw();
    return test::DrawnLines(glib.calls);
}

void PagePlayer::Save(const std::string& name) {
    Draw();
    if (g_pictures) {
        EXPECT_TRUE(test::SavePng(test::Screenshot(glib.Device()), std::string(g_pictures) + "/" + name + ".png"));
    }
}

std::string PagePlayer::Fills() {
    Draw();
    std::string fills;
    for (const gfx::RecordedDraw& draw : glib.calls.draws) {
        if (draw.prim != gfx::Prim::TriangleStrip) continue;
        const std::vector<GVertex2D> corners = draw.Vertices<GVertex2D>();
        float left = 800, top = 600, right = 0, bottom = 0;
        for (const GVertex2D& corner : corners) {
            left = std::min(left, corner.x), right = std::max(right, corner.x);
            top = std::min(top, corner.y), bottom = std::max(bottom, corner.y);
        }
        fills += text_Format("%s%d,%d,%d,%d=%X", {fills.empty() ? "" : " ", int(left + 0.5f), int(top + 0.5f),
                                                  int(right + 0.5f), int(bottom + 0.5f), corners[0].diffuse});
    }
    return fills;
}
