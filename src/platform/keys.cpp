// platform/keys.cpp
#include "platform/keys.h"

#include <SDL.h>

#include <map>

#include "core/text/strings.h"
#include "platform/code_page.h"
#include "platform/message.h"
#include "platform/sdl_input.h"
#include "platform/sdl_window.h"

namespace {

constexpr bool kExtended = true;

// `count` neighbouring places that have neighbouring numbers.
struct KeyRun {
    SDL_Scancode place;
    uint8_t key;
    bool extended = false;
    int count = 1;
};

// The game plays with Num Lock on, whatever the desktop's is: the keypad always gives its digits.
constexpr KeyRun kKeyRuns[] = {
    {SDL_SCANCODE_A, 'A', false, 26},
    {SDL_SCANCODE_1, '1', false, 9},
    {SDL_SCANCODE_0, '0'},
    {SDL_SCANCODE_F1, kKeyF1, false, 12},
    {SDL_SCANCODE_F13, kKeyF1 + 12, false, 12},
    {SDL_SCANCODE_KP_1, kKeyPad0 + 1, false, 9},
    {SDL_SCANCODE_KP_0, kKeyPad0},
    {SDL_SCANCODE_KP_MULTIPLY, kKeyPadMultiply},
    {SDL_SCANCODE_KP_PLUS, kKeyPadPlus},
    {SDL_SCANCODE_KP_MINUS, kKeyPadMinus},
    {SDL_SCANCODE_KP_PERIOD, kKeyPadPoint},
    {SDL_SCANCODE_KP_DIVIDE, kKeyPadDivide, kExtended},
    {SDL_SCANCODE_KP_COMMA, kKeyPadSeparator},
    {SDL_SCANCODE_KP_EQUALS, kKeyPadEquals},
    {SDL_SCANCODE_KP_ENTER, kKeyEnter, kExtended},
    {SDL_SCANCODE_RETURN, kKeyEnter},
    {SDL_SCANCODE_ESCAPE, kKeyEscape},
    {SDL_SCANCODE_BACKSPACE, kKeyBackspace},
    {SDL_SCANCODE_TAB, kKeyTab},
    {SDL_SCANCODE_SPACE, kKeySpace},
    {SDL_SCANCODE_CLEAR, kKeyClear},
    {SDL_SCANCODE_LSHIFT, kKeyShift},
    {SDL_SCANCODE_RSHIFT, kKeyShift},
    {SDL_SCANCODE_LCTRL, kKeyCtrl},
    {SDL_SCANCODE_RCTRL, kKeyCtrl, kExtended},
    {SDL_SCANCODE_LALT, kKeyAlt},
    {SDL_SCANCODE_RALT, kKeyAlt, kExtended},
    {SDL_SCANCODE_LGUI, kKeyLeftSuper, kExtended},
    {SDL_SCANCODE_RGUI, kKeyRightSuper, kExtended},
    {SDL_SCANCODE_APPLICATION, kKeyMenu, kExtended},
    {SDL_SCANCODE_CAPSLOCK, kKeyCapsLock},
    {SDL_SCANCODE_SCROLLLOCK, kKeyScrollLock},
    {SDL_SCANCODE_NUMLOCKCLEAR, kKeyNumLock, kExtended},
    {SDL_SCANCODE_PRINTSCREEN, kKeyPrintScreen, kExtended},
    {SDL_SCANCODE_PAUSE, kKeyPause},
    {SDL_SCANCODE_INSERT, kKeyInsert, kExtended},
    {SDL_SCANCODE_DELETE, kKeyDelete, kExtended},
    {SDL_SCANCODE_HOME, kKeyHome, kExtended},
    {SDL_SCANCODE_END, kKeyEnd, kExtended},
    {SDL_SCANCODE_PAGEUP, kKeyPageUp, kExtended},
    {SDL_SCANCODE_PAGEDOWN, kKeyPageDown, kExtended},
    {SDL_SCANCODE_LEFT, kKeyLeft, kExtended},
    {SDL_SCANCODE_RIGHT, kKeyRight, kExtended},
    {SDL_SCANCODE_UP, kKeyUp, kExtended},
    {SDL_SCANCODE_DOWN, kKeyDown, kExtended},
    {SDL_SCANCODE_MINUS, kKeyMinus},
    {SDL_SCANCODE_EQUALS, kKeyEquals},
    {SDL_SCANCODE_LEFTBRACKET, kKeyLeftBracket},
    {SDL_SCANCODE_RIGHTBRACKET, kKeyRightBracket},
    {SDL_SCANCODE_BACKSLASH, kKeyBackslash},
    {SDL_SCANCODE_NONUSHASH, kKeyBackslash},
    {SDL_SCANCODE_NONUSBACKSLASH, kKeyAngle},
    {SDL_SCANCODE_INTERNATIONAL1, kKeyBesideRightShift},
    {SDL_SCANCODE_INTERNATIONAL3, kKeyBesideBackspace},
    {SDL_SCANCODE_SEMICOLON, kKeySemicolon},
    {SDL_SCANCODE_APOSTROPHE, kKeyApostrophe},
    {SDL_SCANCODE_GRAVE, kKeyBackquote},
    {SDL_SCANCODE_COMMA, kKeyComma},
    {SDL_SCANCODE_PERIOD, kKeyPeriod},
    {SDL_SCANCODE_SLASH, kKeySlash},
};

struct Key {
    uint8_t number = kKeyNone;
    bool extended = false;
};

uint32_t g_last_down_detail = kKeyDetailOnce;  // the characters that follow a key carry its detail
bool g_typing = true;                          // the last key was no shortcut with the left Alt
char g_latin_letter = '\0';                    // of the last key, if it has one
std::map<SDL_Scancode, Key> g_held;            // as they went down

bool IsLetterPlace(SDL_Scancode place) { return place >= SDL_SCANCODE_A && place <= SDL_SCANCODE_Z; }

// A layout that moves a letter to a punctuation key's place moves punctuation to a letter's. That key takes the
// number which the letter left unused, so that no two keys share one.
SDL_Scancode PlaceLeftByLetters(SDL_Scancode place) {
    SDL_Scancode at = place;
    for (int moves = 0; moves < 26 && IsLetterPlace(at); ++moves) {
        at = SDL_GetScancodeFromKey(SDLK_a + (at - SDL_SCANCODE_A));
    }
    return at == SDL_SCANCODE_UNKNOWN || IsLetterPlace(at) ? place : at;
}

Key KeyOf(const SDL_Keysym& pressed) {
    if (pressed.sym >= SDLK_a && pressed.sym <= SDLK_z) return {static_cast<uint8_t>('A' + (pressed.sym - SDLK_a))};
    const SDL_Scancode place = PlaceLeftByLetters(pressed.scancode);
    for (const KeyRun& run : kKeyRuns) {
        const int step = place - run.place;
        if (step >= 0 && step < run.count) return {static_cast<uint8_t>(run.key + step), run.extended};
    }
    return {};
}

// SDL sends text for printable characters only, and edit fields want these as well. With the desktop's Num Lock off it
// sends none for the keypad, either. 0: none.
uint8_t CharacterWithoutText(uint8_t key, Uint16 modifiers) {
    if (key == kKeyEnter || key == kKeyBackspace || key == kKeyTab || key == kKeyEscape) return key;
    if ((modifiers & (KMOD_NUM | KMOD_SHIFT)) == 0) {
        if (key == kKeyPadPoint) return '.';
        if (key >= kKeyPad0 && key <= kKeyPad0 + 9) return '0' + (key - kKeyPad0);
    }
    const bool ctrl_alone = (modifiers & KMOD_CTRL) != 0 && (modifiers & KMOD_ALT) == 0;
    return ctrl_alone && key >= 'A' && key <= 'Z' ? key - 'A' + 1 : 0;
}

char LatinLetter(uint8_t key, Uint16 modifiers) {
    if (key < 'A' || key > 'Z') return '\0';
    const bool capital = ((modifiers & KMOD_SHIFT) != 0) != ((modifiers & KMOD_CAPS) != 0);
    return capital ? static_cast<char>(key) : str_LowerChar(static_cast<char>(key));
}

// A letter that is not Latin, as Greek and Russian ones, gives way to the Latin one of its key.
std::string CharactersOf(const char* utf8) {
    const std::string typed = pl_FromUtf8(utf8);
    return typed.empty() && g_latin_letter != '\0' ? std::string(1, g_latin_letter) : typed;
}

void PostCharacter(uint8_t character) { pl_PostMessage({PlMessageId::kChar, character, g_last_down_detail}); }

// The keyboard's layout may change while a key is held, and the game must hear that the same key is let go.
Key KeyOf(const SDL_KeyboardEvent& event) {
    const SDL_Scancode place = event.keysym.scancode;
    if (event.type == SDL_KEYDOWN && event.repeat == 0) g_held.erase(place);
    const Key key = g_held.try_emplace(place, KeyOf(event.keysym)).first->second;
    if (event.type == SDL_KEYUP) g_held.erase(place);
    return key;
}

void TakeKey(const SDL_KeyboardEvent& event) {
    const Key key = KeyOf(event);
    if (key.number == kKeyNone) return;

    const bool down = event.type == SDL_KEYDOWN;
    const bool alt_held = (event.keysym.mod & KMOD_ALT) != 0;
    const bool ctrl_held = (event.keysym.mod & KMOD_CTRL) != 0;
    const bool system = ((alt_held || key.number == kKeyAlt) && !ctrl_held) || key.number == kKeyF10;
    const uint32_t detail = kKeyDetailOnce | (key.extended ? kKeyDetailExtended : 0) |
                            (alt_held ? kKeyDetailAltHeld : 0) | (!down || event.repeat ? kKeyDetailWasDown : 0);
    if (!down) return pl_PostMessage({system ? PlMessageId::kSysKeyUp : PlMessageId::kKeyUp, key.number, detail});

    pl_PostMessage({system ? PlMessageId::kSysKeyDown : PlMessageId::kKeyDown, key.number, detail});
    g_last_down_detail = detail;
    g_latin_letter = LatinLetter(key.number, event.keysym.mod);
    g_typing = (event.keysym.mod & KMOD_LALT) == 0;  // the right Alt is a third shift on many keyboards
    if (const uint8_t character = CharacterWithoutText(key.number, event.keysym.mod); character != 0 && !system) {
        PostCharacter(character);
    }
}

}  // namespace

void pl_TakeKeyEvent(const SDL_Event& event) {
    if (event.type == SDL_KEYDOWN || event.type == SDL_KEYUP) TakeKey(event.key);
    if (event.type != SDL_TEXTINPUT || !g_typing) return;
    for (const char character : CharactersOf(event.text.text)) PostCharacter(static_cast<uint8_t>(character));
}

// SDL has no other way to say so.
void pl_ForgetDeadKey() {
    if (pl_SdlWindow() == nullptr) return;
    SDL_StopTextInput();
    SDL_StartTextInput();
}
