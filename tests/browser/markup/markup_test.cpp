#include "browser/markup/markup.h"

#include <gmock/gmock.h>

#include "tests/support/damage.h"

namespace {

// name[attribute=value ...]{text}(children), with the parts that it has.
std::string Outline(const MarkupNode& node) {
    std::string outline = markup_Narrow(node.name);
    for (const MarkupAttr& attribute : node.attributes) {
        outline +=
            "[" + markup_Narrow(attribute.name) + (attribute.value ? "=" + markup_Narrow(*attribute.value) : "") + "]";
    }
    if (node.text) outline += "{" + node.Text() + "}";
    for (const MarkupNode* child : node.children) outline += "(" + Outline(*child) + ")";
    return outline;
}

std::string Read(std::string_view file) {
    const std::optional<MarkupTree> tree = markup_ParseToTree(AsBytes(file));
    if (!tree) return "refused";
    std::string outline;
    for (const MarkupNode* root : tree->roots) outline += Outline(*root);
    return outline;
}

TEST(Markup, ReadsLenientlyAndRefusesWhatIsCutInsideATag) {
    const std::pair<const char*, const char*> cases[] = {
        {" <A>x<B></B>y</Z>\n<C>", "A{xy}(B{})C"},
        {"<A B=\"1 >\" C='2' D E= F=3\"x G=4>", "A[G=4][F=3][E=][D][C=2'][B=1 >\"]"},
        {"<A/><B>", "A/(B)"},
        {"</A><B></B></B>", "B{}"},
        {"<A><!-- <B> -->x</A>", "A{x}"},
        {"<!--note--><A><!----><!--> -- <B> -->x</A>", "A{x}"},
        {"<A><RAW_TEXT><B>&amp;</RAW_TEXT></A>", "A{<B>&amp;}"},
        {"<A>&AMP;&Eacute;&EACUTE;&nbsp;&#65;&#233 &#x41;&;&#66", "A{&\xC9&EACUTE; A\xE9&;B}"},
        {"", ""},
        {"x<A>", "refused"},
        {"<A", "refused"},
        {"<A B='", "refused"},
        {"<A><!-- x", "refused"},
        {"<A><RAW_TEXT>x", "refused"},
        {"<RAW_TEXT></RAW_TEXT>", "refused"},
    };
    for (const auto& [file, outline] : cases) EXPECT_EQ(Read(file), outline) << file;
}

TEST(Markup, EveryEncodingGivesTheSameText) {
    using namespace std::string_view_literals;
    for (const std::string_view file :
         {"<A>\x80\xE9"sv, "\xEF\xBB\xBF<A>\xE2\x82\xAC\xC3\xA9"sv, "\xFF\xFE<\0A\0>\0\xAC\x20\xE9\0"sv,
          "\xFE\xFF\0<\0A\0>\x20\xAC\0\xE9\0\0\0x"sv}) {
        EXPECT_EQ(Read(file), "A{\x80\xE9}");
    }
}

TEST(Markup, NoDepthAndNoDamageHarmsIt) {
    std::string deep;
    for (int i = 0; i < 100'000; ++i) deep += "<A>";
    EXPECT_EQ(markup_ParseToTree(AsBytes(deep))->nodes.size(), 100'000u);
    for (const std::string mark : {"", "\xEF\xBB\xBF"}) {
        ForEachDamage(ToBytes(mark + "<A B='1'><!-- x --><RAW_TEXT>y</RAW_TEXT>&amp;&#9;\xC3\xA9</A>"),
                      markup_ParseToTree);
    }
}

}  // namespace
