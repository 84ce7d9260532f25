// tests/code/classtables_test.cpp
#include "code/classtables.h"

#include <gtest/gtest.h>

#include "code/items/itemdef.h"

namespace {

void Walk(DCB&) {}
void Think(DCB&, ThinkEvent, const ObjectHit&) {}
void Init(DCB&) {}
void DrawPlain(GpmRModel&, uint32_t, DCB&, int) {}
void DrawPiece(GpmRModel&, uint32_t, DCB&, int) {}
void Prepare(GpmRModel&, uint32_t, const DCB&, int) {}
void Save(DCB&, SavedObject&, SavePhase) {}

const ItemDefS& Linked(std::string_view move, std::string_view ai, std::string_view render) {
    item_FreeAll();
    ItemDefS& item = ItemDef[item_AddRecord()];
    item.move_function = move;
    item.ai_function = ai;
    item.render_function = render;
    item_LinkHandlers();
    return item;
}

TEST(ClassTables, AnItemGetsTheRoutinesOfTheClassesItNames) {
    ASSERT_TRUE(movefn_Register("org1", Walk));
    ASSERT_TRUE(aifn_Register("CHel", {.think = Think, .init = Init}));
    ASSERT_TRUE(objdraw_Register(MakeRenderTag("psec"), {.draw = DrawPiece, .pre_draw = Prepare}));
    ASSERT_TRUE(savefn_Register("HELO", Save));

    const ItemDefS& item = Linked("ORG1", "chel", "cesp");
    EXPECT_EQ(item.move_fn, Walk);
    EXPECT_EQ(item.ai.think, Think);
    EXPECT_EQ(item.ai.init, Init);
    EXPECT_EQ(item.draw_fn, DrawPiece);
    EXPECT_EQ(item.pre_draw_fn, Prepare);
    EXPECT_EQ(savefn_Find("helo"), Save);

    EXPECT_EQ(movefn_NameOf(Walk), "org1");
    EXPECT_EQ(aifn_NameOf(Think), "CHel");
    EXPECT_EQ(objdraw_TagOf(DrawPiece), 0x70736563u);
}

// A misspelt class gives an object that stands still, not a call through nothing.
TEST(ClassTables, UnknownClassesFallBackOnTheFirstRow) {
    objdraw_Register(MakeRenderTag("gnrc"), {.draw = DrawPlain});
    EXPECT_FALSE(movefn_Register("hover", Walk));

    const ItemDefS& item = Linked("hover", "", "xxxx");
    EXPECT_EQ(item.move_fn, movefn_Null);
    EXPECT_EQ(item.draw_fn, DrawPlain);
    DCB object{};
    item.ai.think(object, ThinkEvent::kThink, {});
    EXPECT_EQ(object.think_timer, 16777216);

    EXPECT_EQ(Linked("", "", "").draw_fn, nullptr);
    EXPECT_EQ(savefn_Find("SUBMARINE"), nullptr);
    EXPECT_EQ(movefn_NameOf(Init), "null");
    EXPECT_EQ(objdraw_TagOf([](GpmRModel&, uint32_t, DCB&, int) {}), kUnknownRenderTag);
}

// Grenades have an init routine but never think: they must not be parked, for their timer is their fuse.
TEST(ClassTables, AClassMayLackARoutine) {
    aifn_Register("nade", {.init = Init});
    EXPECT_EQ(Linked("", "nade", "").ai.think, nullptr);
}

}  // namespace
