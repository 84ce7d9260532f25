// glib/device/display.cpp
#include "glib/device/display.h"

#include <algorithm>
#include <span>

#include "glib/device/ghw.h"
#include "glib/textures/pixel_format.h"

namespace {

using enum gfx::Format;

// Turns a requested display mode into device parameters by offering pairs of colour and depth
// formats to the adapter, best table first. ChooseDisplay finds the table of the mode's type,
// walks it and the poorer ones until the adapter accepts a combination, then adds the sample count
// and the presentation interval. ValidateDisplayMode runs the same search on a single table, so it
// answers for that type without falling back. The tables are constant. The one piece of shared
// state is the present interval mode, which has to be set before a display is chosen to affect it.
struct ColorFormats {
    gfx::Format adapter;
    gfx::Format back_buffer;
    // In a window only pairs with equal formats are tried, so {X8R8G8B8, A8R8G8B8} is left to full
    // screen.
    bool WorkInWindow() const { return adapter == back_buffer; }
};

struct DepthFormat {
    gfx::Format format;
    int stencil_bits;
};

struct Combination {
    ColorFormats color;
    DepthFormat depth;
};

// Colour formats come in families. A family is tried with every depth format before the next one has its turn.
using ColorFamily = std::span<const ColorFormats>;
constexpr ColorFormats kColor888[] = {{X8R8G8B8, X8R8G8B8}, {X8R8G8B8, A8R8G8B8}};
constexpr ColorFormats kColor565[] = {{R5G6B5, R5G6B5}};
constexpr ColorFormats kColor555[] = {{X1R5G5B5, A1R5G5B5}, {X1R5G5B5, X1R5G5B5}};
constexpr ColorFormats kColor444[] = {{X4R4G4B4, A4R4G4B4}, {X4R4G4B4, X4R4G4B4}};
constexpr ColorFamily kColor32[] = {kColor888};
constexpr ColorFamily kColor16[] = {kColor565, kColor555, kColor444};

// In order of preference. The second value reaches the rest of the library as stencil_bits, where
// 0 keeps stencil states and stencil clears from being sent.
constexpr DepthFormat kDepths[] = {{D24S8, 8}, {D24X4S4, 4}, {D32, 0}, {D24X8, 0}, {D16, 0}, {D15S1, 1}};
// Both spans cut kDepths by position: the first four entries are the 32-bit formats, the last two
// the 16-bit ones. Inserting or moving an entry changes what the c16 tables offer.
constexpr auto kDepth32 = std::span(kDepths).first(4);
constexpr auto kDepth16 = std::span(kDepths).last(2);

struct ModeTable {
    // Either value selects the table. Color16Depth32 stands in both places, so that table answers
    // to one type.
    GModeType type, desktop_type;
    const char* name;
    std::span<const ColorFamily> colors;
    std::span<const DepthFormat> depths;
};

// Best first.
constexpr ModeTable kModeTables[] = {
    {GModeType::Color32Depth32, GModeType::Desktop32, "c32_d32", kColor32, kDepths},
    {GModeType::Color16Depth32, GModeType::Color16Depth32, "c16_d32", kColor16, kDepth32},
    {GModeType::Color16Depth16, GModeType::Desktop16, "c16_d16", kColor16, kDepth16},
};

constexpr int kMostSamples = 4;
constexpr int kLongestPresentInterval = 4;
constexpr int kWidestWithoutHardwareTransform = 1024;

int g_present_interval_mode = 0;

// The type's table and the poorer ones after it; none for an unknown type.
std::span<const ModeTable> TablesFrom(GModeType type) {
    const auto matches = [type](const ModeTable& table) { return table.type == type || table.desktop_type == type; };
    // Runs from the matching table to the end: Color16Depth32 yields c16_d32 and then c16_d16.
    // Without a match the span is empty, and front() or first(1) must not be called on it.
    return {std::ranges::find_if(kModeTables, matches), std::end(kModeTables)};
}

bool IsOffered(const gfx::Adapters& adapters, ColorFormats color, gfx::Format depth) {
    Ghw::Printf("Testing display format:   %s  %s  %s\n", GLib::FormatName(color.adapter),
                GLib::FormatName(color.back_buffer), GLib::FormatName(depth));
    // The depth format must exist as a depth-stencil surface and also go with the back buffer. The
    // first refusal ends the questions.
    return adapters.DisplayOk(color.adapter, color.back_buffer) &&
           adapters.FormatOk(gfx::kUsageDepthStencil, gfx::ResourceType::Surface, depth) &&
           adapters.DepthOk(color.back_buffer, depth);
}

std::optional<Combination> SearchTable(const gfx::Adapters& adapters, const ModeTable& table, bool windowed) {
    for (const ColorFamily family : table.colors) {
        for (const DepthFormat depth : table.depths) {
            // Colour varies fastest, so both 888 pairs are tried with D24S8 before D24X4S4 has its
            // turn. Within a family a better depth format outranks a better colour pair.
            for (const ColorFormats color : family) {
                if (windowed && !color.WorkInWindow()) continue;
                if (IsOffered(adapters, color, depth.format)) return Combination{color, depth};
            }
        }
    }
    return std::nullopt;
}

std::optional<Combination> SearchTables(const gfx::Adapters& adapters, std::span<const ModeTable> tables,
                                        bool windowed) {
    for (const ModeTable& table : tables) {
        const std::optional<Combination> found = SearchTable(adapters, table, windowed);
        if (!found) continue;
        Ghw::Log("Found valid display combination\n");
        return found;
    }
    Ghw::Log("Unable to find any valid display combinations\n");
    return std::nullopt;
}

int SelectSamples(std::span<const int> offered, int antialias_mode) {
    // The mode is a position in the list, counted from 1, and not a number of samples: with {2, 4}
    // offered, mode 2 gives 4. Zero, negative and too large modes give 0.
    if (antialias_mode < 1 || antialias_mode > std::ssize(offered)) return 0;
    Ghw::Printf("Selected AA: %dx maskable\n", offered[antialias_mode - 1]);
    return offered[antialias_mode - 1];
}

int PresentInterval(const GDisplayMode& mode) {
    if (mode.windowed) return 0;
    // A setting of 1 to 4 overrides the vsync flag. Any other non-zero setting, such as 5 or -1,
    // gives 0 even when the mode asks for vsync.
    if (g_present_interval_mode == 0) return mode.vsync ? 1 : 0;
    return g_present_interval_mode > 0 && g_present_interval_mode <= kLongestPresentInterval ? g_present_interval_mode
                                                                                             : 0;
}

}  // namespace

const char* Ghw::ModeTypeName(GModeType type) {
    const auto tables = TablesFrom(type);
    return tables.empty() ? "<Unknown>" : tables.front().name;
}

std::optional<GDisplay> Ghw::ChooseDisplay(const gfx::Adapters& adapters, const GDisplayMode& mode) {
    // Exactly 1024 still passes, and a window is not limited.
    if (!mode.windowed && !adapters.GetCaps().hardware_transform && mode.width > kWidestWithoutHardwareTransform)
        return std::nullopt;

    // The device draws into a back buffer of its own, so to a window every desktop has 32 bits.
    const GModeType type = mode.windowed ? GModeType::Desktop32 : mode.type;
    // An unknown type brings no tables, so the search ends the same way as when the adapter
    // refuses each pair.
    const std::optional<Combination> formats = SearchTables(adapters, TablesFrom(type), mode.windowed);
    if (!formats) return std::nullopt;

    GDisplay display;
    display.stencil_bits = formats->depth.stencil_bits;
    // Must be filled before params, because SelectSamples looks the antialias mode up in this
    // list. It depends on the back buffer format, so it cannot be asked for before the search.
    display.antialias_samples = CheckAAModes(adapters, formats->color.back_buffer);
    display.params = {.width = mode.width,
                      .height = mode.height,
                      .color = formats->color.back_buffer,
                      .depth = formats->depth.format,
                      .samples = SelectSamples(display.antialias_samples, mode.antialias),
                      .windowed = mode.windowed,
                      .interval = PresentInterval(mode),
                      .at_60_hz = !mode.windowed && g_present_interval_mode != 0};
    return display;
}

// Only stored here. A display that has already been chosen keeps its interval.
void Ghw::SetPresentIntervalMode(int mode) { g_present_interval_mode = mode; }

std::vector<int> CheckAAModes(const gfx::Adapters& adapters, gfx::Format back_buffer) {
    std::vector<int> offered;
    // The ascending order gives the antialias modes their meaning. If the adapter takes 4 samples
    // but not 2, the list is {4} and mode 1 stands for 4.
    for (int samples = 2; samples <= kMostSamples; ++samples)
        if (adapters.MultisampleLevels(back_buffer, samples) > 0) offered.push_back(samples);
    return offered;
}

GResult GLib::ValidateDisplayMode(int adapter, int width, int height, GModeType type) {
    if (!GetAdapterName(adapter)) return GERR_FAIL;
    Ghw::Printf("ValidateDisplayMode:  device:%d   %dx%d  %s\n", adapter, width, height, Ghw::ModeTypeName(type));
    const auto tables = TablesFrom(type);
    if (tables.empty()) return GERR_BAD_ARG;
    // Taking one table means that a type which would work only through a poorer one fails here.
    // The search is for full screen, and width and height go no further than the log.
    return SearchTables(*GetD3D(), tables.first(1), false) ? GERR_MODE_OK : GERR_FAIL;
}
