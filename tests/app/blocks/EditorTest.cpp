/*
 * Works the block editor with simulated mouse, fingers and keys and checks the page that results.
 * In the Editor fixture, Show lays out scripts, At turns a block's guid into a point on the
 * screen, Drag moves what is there, and Shape reads the page back as short text such as hat[a b].
 * TellOthers keeps a second copy that learns of changes through edits alone, and Here and Theirs
 * compare the two. The undo history and the variables are singletons outside the fixture. The last
 * tests cover the list of pages and a whole run in a room.
 */
#include <gtest/gtest.h>

#include <random>

#include "app/Start.h"
#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "app/blocks/pages/DocMutator.h"
#include "app/blocks/pages/ProjectRepository.h"
#include "app/blocks/workspace/BlockPalette.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/EditPayloads.h"
#include "app/blocks/workspace/canvas/CobbleDropdownPopup.h"
#include "app/blocks/workspace/canvas/StandardFields.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltButton.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/Visitor.h"

namespace {

// A page on a surface of its own, worked on with the mouse.
struct Editor : testing::Test {
  // Has to stand before root and workspace: members are initialised in the order of their
  // declaration, and root is made from the stage.
  Stage stage{StartQuelt};
  Node& root = stage.Add("Screen");
  Workspace* workspace = nullptr;

  Editor() {
    Screen::Set({1600, 1000});
    root.Add<Canvas>();
    root.Add<PointerTester>();
    Node& edit = root.AddChild("EditUI");
    edit.Add<Box>().Fill();
    workspace = &Workspace::Build(edit, root.AddChild("Over").Add<Box>().Fill());
    // Leaves a strip 300 wide free on the left, where some tests put the palette.
    workspace->board().viewport().Fill(300, 0, 0, 0);
    stage.Run(0.1);
  }

  static UnifiedBlock Named(UnifiedBlock block, std::string guid) {
    block.Guid = std::move(guid);
    return block;
  }
  // Replaces the page with these scripts, one below the other with their upper edges 400 apart: y
  // is -40, then -440, then -840. That is far enough that the small scripts of these tests don't
  // touch.
  void Show(Blocks roots) {
    UnifiedPageDocument page;
    float y = -40;
    for (UnifiedBlock& root : roots) {
      root.X = 40;
      root.Y = std::exchange(y, y - 400);
    }
    page.Roots = std::move(roots);
    workspace->Show(page);
    stage.Run(0.1);
  }
  // The page in short.
  std::string Shape() const {
    // Goes through Write, so it shows what would be stored. Scripts are joined by " | " in the
    // order in which the workspace has them, and a drag can change that order.
    UnifiedPageDocument page;
    workspace->Write(page);
    std::string shape;
    for (const UnifiedBlock& root : page.Roots) shape += (shape.empty() ? "" : " | ") + InShort(root);
    return shape;
  }
  // Where a block can be got hold of, from its upper left corner.
  Vector2 At(const std::string& guid, Vector2 from = {6, -16}) const {
    // The offset counts from the block's corner with y growing upwards, so the usual {6, -16} is a
    // little inside the upper left edge. The stack's world transform is applied, so the point also
    // fits after zooming or scrolling.
    const BlockView* block = workspace->Find(guid);
    Expect(block, "There is no such block");
    Vector3 place = block->stack->node().world().Point({block->corner.x + from.x, block->corner.y + from.y, 0});
    return {place.x, place.y};
  }
  void Drag(Vector2 from, Vector2 to) {
    stage.Drag(from, to);
    stage.Run(0.1);
  }
  // What a page does, however it is kept: its blocks with the values that count.
  static std::string Said(const UnifiedBlock& block) {
    // A set puts the values in a fixed order, so two pages that say the same give the same text.
    // Left out are empty values, "0", and what lies hidden beneath a block in a field. Empty
    // bodies at the end are cut off too. A wait of 7 seconds reads wait(seconds:7).
    std::set<std::string> values;
    for (const auto& [socket, value] : *block.Arguments) {
      const std::string text = value.block() ? Said(*value.block()) : BlockValues::ToText(value.literal);
      if (!socket.ends_with(DocMutator::Beneath) && !text.empty() && text != "0")
        values.insert("(" + socket + ":" + text + ")");
    }
    std::string said = block.Guid;
    for (const std::string& value : values) said += value;
    for (const UnifiedBranch& branch : block.Body) {
      said += "[";
      for (const UnifiedBlock& below : branch.Statements) said += " " + Said(below);
      said += "]";
    }
    while (said.ends_with("[]")) said.resize(said.size() - 2);
    return said;
  }
  // As a set, so that the order of the scripts on the page makes no difference.
  static std::set<std::string> Said(const UnifiedPageDocument& page) {
    std::set<std::string> all;
    for (const UnifiedBlock& root : page.Roots) all.insert(Said(root));
    return all;
  }
  // Somebody else, who only hears of what happens on the page from now on.
  void TellOthers() {
    // The second copy starts equal to the page and lives in the repository under the id "theirs".
    // From then on it changes only through the payloads made from each edit, so anything that a
    // payload leaves out shows as a difference between Here and Theirs.
    UnifiedPageDocument page;
    workspace->Write(page);
    page.PageId = "theirs";
    ProjectRepository::Instance().UpsertPage(page);
    workspace->edited.Listen([](const BlockEdit& edit) {
      BatchPayload told = EditPayloads::Of(edit);
      // The payload is sent to the copy's id, as the copy is stored under "theirs".
      told.PageId = "theirs";
      EXPECT_TRUE(ProjectRepository::Instance().ApplyBatch(told)) << Record::Write(told);
    });
  }
  std::set<std::string> Here() const {
    UnifiedPageDocument page;
    workspace->Write(page);
    return Said(page);
  }
  static std::set<std::string> Theirs() { return Said(*ProjectRepository::Instance().TryGetPage("theirs")); }
  std::string Value(const std::string& guid, const std::string& socket) const {
    return workspace->Find(guid)->Input(socket)->value;
  }
};

TEST_F(Editor, AListWithNothingToChooseLeadsToWhereOneIsMade) {
  Show({Named(Block("players_give_role", {{"role", ""}}), "give")});
  workspace->Find("give")->Input("role")->field->Press();
  stage.Run(0.1);
  const std::vector<DropdownRow*> offered = root.AllBelow<DropdownRow>();
  ASSERT_EQ(offered.size(), 2u) << "none, and the way there";
  const std::string& way = offered[1]->node().Child("Label")->Get<Label>()->text();
  EXPECT_NE(way.find("Roles and teams"), std::string::npos) << way;
  PointerEvent press;
  // The first row stands for no choice, so picking it leaves the value empty.
  offered[0]->OnPointerClick(press);
  EXPECT_EQ(Value("give", "role"), "");
}

TEST_F(Editor, WhatIsFoundInALongListIsSeen) {
  Show({Named(Block("events_key_pressed", {{"key", "Z"}}), "key")});
  BlockField& field = *workspace->Find("key")->Input("key")->field;
  field.Press();
  stage.Run(0.1);
  stage.Type("t");
  stage.Run(0.1);
  Node& list = stage.Find("CobbleDropdownPopup/Panel/List");
  const std::vector<DropdownRow*> rows = list.AllBelow<DropdownRow>();
  const auto found = std::ranges::find_if(rows, [](const DropdownRow* row) { return row->node().shown(); });
  ASSERT_NE(found, rows.end());
  // Compares the upper edge of the first row still shown with that of the list. A match that was
  // found but left scrolled out of sight would fail here.
  EXPECT_NEAR((*found)->node().Need<Box>().Corners()[1].y, list.Need<Box>().Corners()[1].y, 1);
  // The keyboard of a phone would cover the list.
  CobbleDropdownPopup::Close();
  AsPhone(stage);
  field.Press();
  stage.Run(0.1);
  EXPECT_FALSE(stage.Find("CobbleDropdownPopup").Below<TextField>()->typing());
}

TEST_F(Editor, DraggedBlocksLandWhereTheyAreSeenAndAllOfItCanBeUndone) {
  // Builds the same page anew for each case, so no case depends on where the one before left its
  // blocks. The text it returns is the shape to start from.
  auto start = [&] {
    UnifiedBlock loop = Named(Block("control_repeat", {{"count", 3}}, {{WaitSecond("in")}}), "loop");
    UnifiedBlock sum = Named(Block("operators_sum", {{"left", 1}, {"right", 2}}), "sum");
    Show({Named(Script("events_when_page_starts", {}, {WaitSecond("a"), WaitSecond("b"), loop}), "hat"),
          Script(WaitSecond("x"), {WaitSecond("y")}), sum});
    return "hat[a b loop[in]] | x[y] | sum";
  };
  struct Case {
    const char *block, *to;
    Vector2 beside;
    const char* then;
  };
  // These are distances from the target's corner to the corner of the dragged block, with y
  // growing upwards. For "above" the distance is large because b brings the loop along: the lower
  // end of that tall script has to meet the top of x. "inMouth" lies further right, where the
  // mouth is indented.
  const Vector2 below{10, -66}, above{10, 214}, inMouth{24, -66};
  for (const Case& one : std::initializer_list<Case>{
           {"x", "a", below, "hat[a x y b loop[in]] | sum"},              // between two
           {"y", "loop", inMouth, "hat[a b loop[y in]] | x | sum"},       // into a mouth that is filled
           {"b", "x", above, "hat[a] | sum | b[loop[in] x y]"},           // on top of another script
           {"a", "y", below, "hat | x[y a b loop[in]] | sum"},            // with all that hangs below
           {"in", "y", {300, -40}, "hat[a b loop[]] | x[y] | sum | in"},  // free
           {"sum", "a", {60, -14}, "hat[a(seconds:sum) b loop[in]] | x[y]"}}) {
    const std::string before = start();
    ASSERT_EQ(Shape(), before);
    // The block is picked up at {6, -16} from its corner and let go at the same offset plus
    // "beside" from the target's. The two offsets cancel out, so "beside" is exactly how far apart
    // the corners end up.
    Drag(At(one.block), At(one.to, Vector2{6, -16} + one.beside));
    EXPECT_EQ(Shape(), one.then) << one.block << " to " << one.to;
    const std::string after = Shape();
    UndoRedoManager::Instance().Undo();
    std::string undone = Shape();
    // A script that comes back may stand at another place in the order. So the length is compared
    // and each script is looked for, instead of the whole text.
    EXPECT_EQ(undone.size(), before.size()) << undone;
    for (const char* part : {"hat[a b loop[in]]", "x[y]", "sum"})
      EXPECT_NE(undone.find(part), std::string::npos) << undone;
    UndoRedoManager::Instance().Redo();
    EXPECT_EQ(Shape().size(), after.size()) << Shape();
  }
}

TEST_F(Editor, NothingComesToStandBelowWhatRunsForever) {
  Show({Named(Script("events_when_page_starts", {}, {WaitSecond("a"), WaitSecond("b")}), "hat"),
        Named(Block("control_forever", {}, {{}}), "ever")});
  const Vector2 below{16, -82};
  Drag(At("ever"), At("a", below));
  // Below a, the loop would have b after it, which could never run. So it isn't put in and the
  // script stays hat[a b]. Below b, the last block, nothing follows and the same loop fits.
  EXPECT_EQ(Shape().find("hat[a b]"), 0u) << Shape();
  Drag(At("ever"), At("b", below));
  EXPECT_EQ(Shape(), "hat[a b ever[]]");
}

TEST_F(Editor, NothingTakesABlockOutOfTheHandThatHoldsIt) {
  Show({Named(Script("events_when_page_starts", {}, {WaitSecond("a"), WaitSecond("b")}), "hat"), WaitSecond("x")});
  Drag(At("b"), {900, 300});
  const std::string apart = Shape();
  // Moves a finger in seven points from start to end, since a drag begins only with movement and
  // not with one jump.
  const auto glide = [&](Vector2 from, Vector2 to, int finger) {
    for (int i = 0; i <= 6; ++i) stage.Touch(Lerp(from, to, static_cast<float>(i) / 6), finger);
  };
  glide(At("b"), {1100, 500}, 0);
  ASSERT_TRUE(workspace->dragging());
  // Undo while b is in the air must not pull it back. The last check shows that this call used up
  // no step either: after it, two undos still take back both moves of b.
  UndoRedoManager::Instance().Undo();
  // A second finger tries to drag x meanwhile. It must neither move x nor end the drag of the
  // first finger.
  glide(At("x"), {700, 800}, 1);
  stage.LiftFinger(1);
  EXPECT_TRUE(workspace->dragging());
  stage.LiftFinger(0);
  stage.Run(0.1);
  EXPECT_FALSE(workspace->dragging());
  EXPECT_EQ(Shape(), apart);
  // The second drag ends where the first finger let go, within 3 units, in spite of the undo and
  // the other finger.
  EXPECT_LT((At("b") - Vector2{1100, 500}).Length(), 3);
  for (int i = 0; i < 2; ++i) UndoRedoManager::Instance().Undo();
  EXPECT_EQ(Shape(), "hat[a b] | x");
}

// Fingers that have only just come down zoom the page, also when each is on a block.
TEST_F(Editor, TwoFingersOnBlocksZoom) {
  Show({WaitSecond("a"), WaitSecond("b")});
  const Vector2 upper = At("a"), lower = At("b"), place = workspace->PlaceOf(*workspace->Find("a"));
  // The fingers move apart by 5 each per step, 50 each in the end. Each starts on a block, so each
  // could have begun a drag instead.
  for (int i = 0; i <= 10; ++i) {
    const Vector2 apart{0, static_cast<float>(i) * 5};
    stage.Touch(upper + apart, 0);
    stage.Touch(lower - apart, 1);
  }
  EXPECT_GT(workspace->board().zoom(), 1.1f);
  for (int finger : {0, 1}) stage.LiftFinger(finger);
  stage.Run(0.1);
  EXPECT_FALSE(workspace->dragging());
  // Two stacks and an unmoved a show that the gesture went to the zoom alone. Places on the page
  // don't change with the zoom.
  EXPECT_EQ(workspace->stacks().size(), 2u);
  EXPECT_LT((workspace->PlaceOf(*workspace->Find("a")) - place).Length(), 0.1f);
}

TEST_F(Editor, WhatAFoldedBlockHidesIsOutOfReach) {
  UnifiedBlock sum = Named(Block("operators_sum", {{"left", 1}, {"right", 2}}), "sum");
  sum.Comment = "Why three";
  UnifiedBlock last = WaitSecond("c");
  last.Comment = "Hidden";
  Show({Named(Block("control_repeat", {{"count", sum}}, {{WaitSecond("a"), WaitSecond("b"), last}}), "loop"),
        WaitSecond("x")});
  // Measured while the loop is still open, just below the c that is about to be hidden. After
  // folding the same point must not catch a block any more.
  const Vector2 below = At("c", {16, -82});
  const BlockView &value = *workspace->Find("sum"), &inner = *workspace->Find("c");
  EXPECT_GT(value.stack->CommentArea(value).width, 0) << "values have comments too";
  EXPECT_GT(inner.stack->CommentArea(inner).width, 0);
  workspace->Find("loop")->SetFolded(true);
  stage.Run(0.1);
  // Folding hides both kinds of content, the value in the head and the blocks in the mouth, and
  // their comments must take no space either.
  for (const BlockView* hidden : {&value, &inner}) EXPECT_EQ(hidden->stack->CommentArea(*hidden).width, 0);
  const std::string before = Shape();
  Drag(At("x"), below);
  EXPECT_EQ(Shape(), before);
}

TEST_F(Editor, AFoldedBlockSaysWhatItDoesNow) {
  Variable& score = VariablesManager::Instance().AddVariable("score", 3);
  UnifiedBlock sum = Block("operators_sum", {{"left", VariableBlock("score")}, {"right", 2}});
  Show({Named(Block("control_repeat", {{"count", std::move(sum)}}, {{WaitSecond("a")}}), "loop")});
  // Typed after Show, so there is a step to undo below. Undoing it brings back the 1 that the
  // block began with.
  workspace->SetValue(*workspace->Find("a"), *workspace->Find("a")->Input("seconds"), "7");
  for (const char* each : {"loop", "a"}) workspace->Find(each)->SetFolded(true);
  UnifiedPageDocument page;
  workspace->Write(page);
  // The page is written with both blocks folded and shown again, so the views are made folded and
  // have never been laid out open.
  workspace->Show(page);  // folded from the beginning
  const auto says = [&](const char* block, const char* value) {
    // The last item of a folded block is the line that sums up what it hides.
    return workspace->Find(block)->items().back().word->text().find(value) != std::string::npos;
  };
  ASSERT_TRUE(says("loop", "3") && says("a", "7"));
  // Two things change behind folded blocks: the value of a variable, and through Undo the content
  // of a field. Both lines have to follow without being unfolded.
  score.ChangeValue(15);
  UndoRedoManager::Instance().Undo();
  stage.Run(0.1);
  EXPECT_TRUE(says("loop", "15"));
  EXPECT_TRUE(says("a", "1"));
}

// What is empty since there was nothing to choose takes the first there is.
TEST_F(Editor, EmptyChoicesFollowTheirList) {
  Show({Named(Block("variables_set_variable", {{"value", "1"}}), "set")});
  EXPECT_EQ(Value("set", "variable"), "");
  VariablesManager::Instance().AddVariable("late", 0);
  stage.Run(0.1);
  EXPECT_EQ(Value("set", "variable"), "late");
  // A page that was stored without the choice has none until then.
  Show({Named(Block("variables_set_variable", {{"value", "1"}}), "set")});
  EXPECT_EQ(Value("set", "variable"), "");
  // Show alone leaves the gap as it was stored, even though there is a variable by now. It is this
  // call that fills it.
  workspace->FillEmptyChoices();
  EXPECT_EQ(Value("set", "variable"), "late");
}

TEST_F(Editor, VariablesAreStoredByKindAndName) {
  VariablesManager& page = VariablesManager::Instance();
  SceneVariablesManager& scene = SceneVariablesManager::Instance();
  struct Case {
    const Variable& variable;
    const char *type, *key;
  };
  // The kind decides the block's type. The key is the plain name, as with "open", unless a page
  // variable has the same name: then the scene's one gets the prefix and becomes "[Scene] n".
  for (const Case& one : {Case{page.AddVariable("n", VariableType::Int, "1"), "variables_custom_int", "n"},
                          Case{scene.AddVariable("open", VariableType::Bool, "true"), "variables_custom_bool", "open"},
                          Case{scene.AddVariable("n", VariableType::String, ""), "variables_custom_string",
                               "[Scene] n"}}) {  // the page has another one of that name
    const UnifiedBlock stored = BlockView::OfVariable(one.variable)->Write();
    EXPECT_EQ(stored.Type, one.type);
    EXPECT_EQ(stored.VariableKey, one.key);
    // Reading and writing again must give the identical record, or a page would change just by
    // being opened.
    EXPECT_EQ(Record::Write(BlockView::Read(stored).front()->Write()), Record::Write(stored));
  }
  // A number beside the value has always counted more, for a variable that is one.
  page.AddVariable("name", VariableType::String, "");
  for (auto [variable, value] : {std::pair{"n", "7"}, {"name", "Ada"}}) {
    // Both inputs are stored, 7 as the number and "Ada" as the value. For the whole number n the
    // field shows 7, for the text variable name it shows Ada.
    Show({Named(Block("variables_set_variable", {{"variable", variable}, {"value_numeric", 7}, {"value", "Ada"}}),
                "set")});
    EXPECT_EQ(Value("set", "value"), value);
  }
}

// Blocks are dragged about at random, onto whatever is there; then each step is taken back, and done again. Somebody
// else who only hears of it has the same page all the time.
TEST_F(Editor, HoweverPeopleRearrangeAPageEachStepComesBack) {
  // Gives a text that is equal for equal pages: scripts are sorted by guid, since undo may change
  // their order, and places are rounded, since moving there and back may leave tiny differences.
  auto page = [&] {
    UnifiedPageDocument now;
    workspace->Write(now);
    std::ranges::sort(now.Roots, {}, &UnifiedBlock::Guid);
    for (UnifiedBlock& root : now.Roots) {
      root.X = std::round(root.X.value_or(0));
      root.Y = std::round(root.Y.value_or(0));
    }
    return Record::Write(now);
  };
  auto loop = [&](const char* guid, Blocks inside) {
    return Named(Block("control_repeat", {}, {std::move(inside)}), guid);
  };
  Show({Named(Script("events_when_page_starts", {},
                     {WaitSecond("a"), loop("b", {WaitSecond("c"), loop("d", {})}), WaitSecond("e")}),
              "f"),
        Script(WaitSecond("g"), {loop("h", {WaitSecond("i")})}),
        Named(Block("operators_sum", {{"left", 1}, {"right", 2}}), "j"),
        Named(Block("operators_sum", {{"left", 3}, {"right", Named(Block("operators_sum"), "k")}}), "l")});
  // With four scripts the last begins at -1240, beyond a screen of 1000, so the page is fitted
  // into view before the mouse has to reach it.
  workspace->board().Fit();
  std::vector<std::string> pages{page()};
  TellOthers();
  // The fixed seed gives the same moves on each run with the same standard library, so a failure
  // can be repeated.
  std::mt19937 random(38);
  auto any = [&](int least, int most) { return std::uniform_int_distribution(least, most)(random); };
  while (pages.size() < 30) {
    // The twelve blocks are named a to l, so a number from 0 to 11 picks one. Those deleted
    // earlier are no longer found and the try is skipped.
    const std::string block(1, static_cast<char>('a' + any(0, 11))), to(1, static_cast<char>('a' + any(0, 11)));
    if (!workspace->Find(block) || !workspace->Find(to)) continue;
    // About one try in twenty deletes a block, the others drag one to somewhere near another.
    if (any(0, 19) == 0)
      workspace->Delete(*workspace->Find(block));
    else
      Drag(At(block), At(to) + Vector2{static_cast<float>(any(-30, 90)), static_cast<float>(any(-80, 30))});
    // Only a page that differs counts as a step. So a drag that changes nothing must leave nothing
    // in the history, or the undos below would fall out of step with this list.
    if (std::string now = page(); now != pages.back()) pages.push_back(now);
    ASSERT_EQ(Theirs(), Here()) << "after step " << pages.size() - 1;
  }
  UndoRedoManager& history = UndoRedoManager::Instance();
  // Thirty pages mean 29 steps. Each undo has to lead exactly to the page before, for us and for
  // the copy that only hears of edits.
  for (size_t i = pages.size() - 1; i > 0; --i) {
    history.Undo();
    ASSERT_EQ(page(), pages[i - 1]) << "back to step " << i - 1;
    ASSERT_EQ(Theirs(), Here()) << "back to step " << i - 1;
  }
  for (size_t i = 1; i < pages.size(); ++i) {
    history.Redo();
    ASSERT_EQ(page(), pages[i]) << "again to step " << i;
    ASSERT_EQ(Theirs(), Here()) << "again to step " << i;
  }
}

TEST_F(Editor, WhatIsDraggedWhileAnotherTakesThePageGoesBack) {
  // Static because the function given to PageHolds captures nothing, and so that it stays valid if
  // it is asked again after this test.
  static bool taken;
  taken = false;
  PageHolds::Add([]() -> std::optional<PageHold> { return taken ? std::optional(PageHold{}) : std::nullopt; });
  Show({Named(Script("events_when_page_starts", {}, {WaitSecond("a"), WaitSecond("b")}), "hat"), WaitSecond("x")});
  for (const char* block : {"a", "x"}) {
    stage.MoveMouse(At(block));
    stage.HoldMouse(true);
    // Carries the block out of its place and lets it hang in the air. The page is taken only after
    // that, so it is the letting go that has to notice it.
    stage.MoveMouse(At(block, {300, -300}));
    taken = true;
    stage.HoldMouse(false);
    // Only the length is compared, as the scripts may have changed their order. The next line
    // makes sure that a is back below the hat.
    EXPECT_EQ(Shape().size(), std::string("hat[a b] | x").size()) << Shape();
    EXPECT_EQ(workspace->SpotOf(*workspace->Find("a")).below, "hat");
    EXPECT_FALSE(UndoRedoManager::Instance().CanUndo());
    taken = false;
  }
  stage.MoveMouse(At("a"));
  stage.HoldMouse(true);
  stage.MoveMouse(At("a", {300, -300}));
  EXPECT_TRUE(stage.Find("Trash").shown());
  // The dragged block no longer exists on the new page. Letting go must not bring it back, and the
  // trash that was shown for the drag has to disappear.
  Show({WaitSecond("y")});  // as others have written it
  stage.HoldMouse(false);
  EXPECT_EQ(Shape(), "y");
  stage.Run(0.5);
  EXPECT_FALSE(stage.Find("Trash").shown());
}

TEST_F(Editor, DeletedBlocksComeBackWithAllThatStoodInThem) {
  UnifiedBlock inner = Named(Block("control_wait_seconds", {{"seconds", Named(VariableBlock("speed"), "v")}}), "in");
  inner.Comment = "slowly";
  Show({Named(Script("events_when_page_starts", {}, {Named(Block("control_forever", {}, {{inner}}), "loop")}), "hat")});
  UnifiedPageDocument before, after;
  workspace->Write(before);
  workspace->Delete(*workspace->Find("loop"));
  EXPECT_EQ(Shape(), "hat");
  UndoRedoManager::Instance().Undo();
  workspace->Write(after);
  // The full records are compared, not the shapes, so the comment, the variable in the field and
  // the place on the page must come back too.
  EXPECT_EQ(Record::Write(after), Record::Write(before));
}

TEST_F(Editor, ValuesChangePlaces) {
  auto sum = [](const char* guid, BlockInputValues inputs) { return Named(Block("operators_sum", inputs), guid); };
  // The socket's area is measured from the stack, while At counts from the block's corner, so the
  // corner is taken off first. The point is 8 to the right of the field's left edge, at half its
  // height.
  auto middle = [&](const char* guid, const char* socket) {
    const Rect area = workspace->Find(guid)->Input(socket)->area;
    return At(guid, {area.x - workspace->Find(guid)->corner.x + 8, area.center().y - workspace->Find(guid)->corner.y});
  };
  const char* before = "top(left:a)(right:b) | c";
  // Dropping b on the field that holds a swaps the two, as both are in sockets. When c comes from
  // the page, a goes out to the place where c stood, which the check of PlaceOf makes sure of.
  for (auto [dragged, socket, then] : std::initializer_list<std::array<const char*, 3>>{
           {"b", "left", "top(left:b)(right:a) | c"}, {"c", "left", "top(left:c)(right:b) | a"}}) {
    Show({sum("top", {{"left", sum("a", {})}, {"right", sum("b", {})}}), sum("c", {})});
    const Vector2 place = workspace->PlaceOf(*workspace->Find("c"));
    Drag(At(dragged, {4, -16}), middle("top", socket));
    EXPECT_EQ(Shape(), then);
    if (*dragged == 'c') EXPECT_EQ(workspace->PlaceOf(*workspace->Find("a")), place);
    UndoRedoManager::Instance().Undo();
    EXPECT_EQ(Shape(), before);
    UndoRedoManager::Instance().Redo();
    EXPECT_EQ(Shape(), then);
  }
}

// A field that holds a block keeps what was typed into it, also for those who only run the page.
TEST_F(Editor, WhatABlockCoversIsTheSameForOthers) {
  VariablesManager::Instance().AddVariable("open", VariableType::Bool, "false");
  Show({Named(Block("variables_set_variable", {{"value", Named(Block("operators_not"), "not")}}), "set"),
        Named(Block("control_wait_seconds", {{"seconds", 7}}), "wait"), Named(Block("operators_sum"), "sum")});
  TellOthers();
  // Choosing a variable of kind Bool also concerns the value hidden beneath the block "not", which
  // the others can't see change by itself.
  workspace->SetValue(*workspace->Find("set"), *workspace->Find("set")->Input("variable"), "open");
  EXPECT_EQ(Theirs(), Here());
  // The sum now covers the typed 7. While it does, Said leaves the 7 out, so whether the others
  // have kept it shows only after the deletions.
  workspace->Do({{.kind = BlockEdit::Move, .first = "sum", .spot = {.parent = "wait", .socket = "seconds"}}});
  EXPECT_EQ(Theirs(), Here());
  workspace->Delete(*workspace->Find("not"));
  workspace->Delete(*workspace->Find("sum"));
  // With the covering blocks gone, the fields show what lay beneath: false for the variable's
  // kind, and the 7 typed before.
  EXPECT_EQ(Here(), (std::set<std::string>{"set(value:false)(variable:open)", "wait(seconds:7)"}));
  EXPECT_EQ(Theirs(), Here());
}

// What one has typed or folded is the same after others have written the page.
TEST_F(Editor, APageThatComesAgainLooksAsItDid) {
  Show({Named(Script("events_when_page_starts", {}, {WaitSecond("a"), Named(Block("control_forever"), "loop")}),
              "hat")});
  workspace->SetValue(*workspace->Find("a"), *workspace->Find("a")->Input("seconds"), "7");
  UnifiedBlock sum = Named(Block("operators_sum"), "sum");
  // The order matters: 7 is typed first and then covered, so the page that is written has to carry
  // both the block and the value beneath it.
  workspace->Do({{.kind = BlockEdit::Create, .spot = {.parent = "a", .socket = "seconds"}, .script = sum}});
  workspace->Find("loop")->SetFolded(true);
  UnifiedPageDocument page;
  workspace->Write(page);
  workspace->Show(page);
  EXPECT_TRUE(workspace->Find("loop")->folded());
  workspace->Delete(*workspace->Find("sum"));
  EXPECT_EQ(Value("a", "seconds"), "7");
}

TEST(BlockWords, LongOnesInArabicBeginAboveAtTheRight) {
  Stage stage(StartQuelt);
  // The text is Hebrew, which runs from right to left, and a width of 120 is too narrow for it, so
  // it breaks into several lines.
  const auto word = BlockWord::Of("שלום עולם ומה שלומך היום אחרי הצהריים", BlockWord::Comment, 120);
  const auto& glyphs = word->layout().glyphs();
  ASSERT_GT(word->layout().lines().size(), 1u);
  // Weighs the height a thousand times more than the distance to the right, so the top line wins
  // first and within it the rightmost glyph. That is where reading from the right begins.
  const auto first = std::ranges::max_element(glyphs, {}, [](const auto& glyph) { return glyph.y * 1000 + glyph.x; });
  // Two bytes, since a Hebrew letter takes two in UTF-8.
  EXPECT_EQ(word->layout().text().substr(first->at, 2), "ש");
  EXPECT_GT(first->x, 100);
}

TEST_F(Editor, FieldsAreTypedIntoAndPickedFrom) {
  Show({Named(Script("events_when_page_starts", {}, {WaitSecond("a")}), "hat"),
        Named(Block("events_when_page_starts"), "other")});
  // Worked out anew for each click, as the field may have another size once its text has changed.
  auto field = [&] {
    Rect area = workspace->Find("a")->Input("seconds")->area;
    Vector3 at = workspace->Find("a")->stack->node().world().Point({area.center().x, area.center().y, 0});
    return Vector2{at.x, at.y};
  };
  // The last is longer than a float can hold.
  for (const auto& [typed, seen, kept] : {std::tuple{"2,5", "2.5", Json(2.5)}, {"20240115", "20240115", 20240115}}) {
    stage.ClickAt(field());
    stage.Type(typed);
    EXPECT_EQ(Value("a", "seconds"), seen);  // at once
    stage.Press(Key::Enter);
    stage.Run(0.1);
    UnifiedPageDocument page;
    workspace->Write(page);
    // A float counts whole numbers exactly only up to 16777216. Above that it has just the even
    // ones in this range, so 20240115 would become a neighbour; it has to be kept as it was typed.
    EXPECT_EQ(page.Roots[0].Body[0].Statements[0].Find("seconds")->literal, kept);
  }
  // Two entries make two steps, however many keys were pressed for each.
  for (int i = 0; i < 2; ++i) UndoRedoManager::Instance().Undo();
  EXPECT_EQ(Value("a", "seconds"), "1");
  EXPECT_FALSE(UndoRedoManager::Instance().CanUndo());
}

TEST_F(Editor, NewBlocksBeginWithWhatWasChosenLast) {
  VariablesManager::Instance().AddVariable("apples", VariableType::Int, "0");
  VariablesManager::Instance().AddVariable("pears", VariableType::Int, "0");
  auto fresh = [] {
    return Make<BlockView>(*BlockCatalog::Find("variables_change_variable"))->Input("variable")->value;
  };
  Show({Named(Block("variables_change_variable", {{"variable", "apples"}}), "change")});
  std::string before = fresh();
  workspace->Find("change")->Input("variable")->field->Choose("pears");
  // The first value was read before the choice. Choose is what the next new block remembers, so
  // the same call gives "pears" afterwards.
  EXPECT_EQ(before, "apples");
  EXPECT_EQ(fresh(), "pears");
}

TEST_F(Editor, BlocksThatNobodyKnowsStayInThePage) {
  Show({Named(Block("from_another_time", {{"how", "well"}}), "odd"), WaitSecond("a")});
  // The unknown block was given first but comes out last: it has no view here, and is still
  // written back instead of being lost.
  EXPECT_EQ(Shape(), "a | odd");
}

TEST_F(Editor, NewBlocksComeFromThePalette) {
  BlockPalette& palette = BlockPalette::Build(root);
  palette.node().Need<Box>().SetAnchors({0, 0}, {0, 1}).SetPivot({0, 0.5f}).SetOffsetMin({0, 0}).SetOffsetMax({300, 0});
  // The palette was added after "Over" and would lie on top of it. Moving "Over" to the end keeps
  // it above the palette.
  root.Child("Over")->SetIndex(5);
  Show({WaitSecond("a")});
  stage.Click("Category (Control)");
  stage.Run(0.1);
  Vector3 shown = stage.Find("control_repeat").position();
  Vector2 from{shown.x + 12, shown.y - 16};
  Drag(from, At("a", {18, -76}));
  // Something now hangs below a. Only the beginning is checked, because the new block's guid isn't
  // known.
  EXPECT_EQ(Shape().substr(0, 2), "a[");
  Drag(from, {150, 500});  // let go over the palette
  EXPECT_EQ(workspace->Count(), 2u);
  // Its rows are built anew while one of them is dragged.
  stage.Touch(from);
  stage.Touch(from + Vector2{60, 0});
  ASSERT_TRUE(workspace->dragging());
  palette.Refresh();
  stage.Run(0.1);
  stage.Touch({900, 300});
  stage.LiftFinger();
  stage.Run(0.1);
  EXPECT_FALSE(workspace->dragging());
  EXPECT_EQ(workspace->Count(), 3u);
  const float width = palette.Width();
  stage.Click("SearchInput/Box");
  stage.Type("seconds");
  stage.Run(0.1);
  EXPECT_EQ(palette.Width(), width) << "the page beside it stays where it is";
  EXPECT_TRUE(stage.Has("control_wait_seconds"));
  EXPECT_FALSE(stage.Has("control_repeat"));
  // Words that stand on no block.
  for (const auto& [word, block] : {std::pair{"door", "zones_open_gate"},
                                    {"lock", "zones_close_gate"},
                                    {"points", "score_add"},
                                    {"countdown", "variables_change_variable"},
                                    {"jump", "motion_move_by"}}) {
    // Set directly instead of typed, so each word replaces the one before.
    stage.Find("SearchInput").Below<TextField>()->SetText(word);
    stage.Run(0.1);
    EXPECT_TRUE(stage.Has(block)) << word;
  }
  // Words that stand in a block's help alone.
  stage.Find("SearchInput").Below<TextField>()->SetText("condition");
  stage.Run(0.1);
  EXPECT_TRUE(stage.Has("events_when_condition"));
  EXPECT_FALSE(stage.Has("control_wait_seconds"));
  stage.Find("SearchInput").Below<TextField>()->SetText("");
  stage.Run(0.1);
  EXPECT_TRUE(stage.Has("control_repeat")) << "what was open before is open again";
  // However long a group is, all others are one click away.
  stage.Click("Jump (Score)");
  stage.Run(0.1);
  // The jump opens the group of Score and closes the one that was open. Clicking on Score's own
  // heading closes that too, so no group is open before Control is chosen.
  EXPECT_FALSE(stage.Has("control_repeat"));
  EXPECT_TRUE(stage.Has("score_add"));
  stage.Click("Category (Score)");
  stage.Run(0.1);
  stage.Click("Category (Control)");
  stage.Run(0.1);
  EXPECT_TRUE(stage.Has("control_repeat")) << "with no group open, one chooses by names again";
}

TEST_F(Editor, WhereNobodyCausesAnEventBlocksAreForEveryone) {
  BlockPalette& palette = BlockPalette::Build(root);
  palette.node().Need<Box>().SetAnchors({0, 0}, {0, 1}).SetPivot({0, 0.5f}).SetOffsetMin({0, 0}).SetOffsetMax({300, 0});
  root.Child("Over")->SetIndex(5);
  Show({Named(Block("events_when_page_starts"), "start"), Named(Block("trigger_selection_on_mouse"), "click")});
  stage.Find("SearchInput").Below<TextField>()->SetText("message");
  stage.Run(0.1);
  const Vector3 shown = stage.Find("events_send_notification").position();
  // When a page starts, nobody has caused it, so the block aims at all and doesn't offer the user
  // who triggered the event. Below a click there is such a user, who is offered and chosen from
  // the start.
  for (const auto& [hat, whom, offers] :
       {std::tuple("start", "All users connected", false), {"click", "User who triggered event", true}}) {
    Drag({shown.x + 12, shown.y - 16}, At(hat, {18, -86}));
    const BlockView::Chain& script = workspace->Find(hat)->stack->blocks;
    ASSERT_EQ(script.size(), 2u) << hat;
    // The block comes from the same row of the palette both times, so the difference can only come
    // from the script it was dropped into.
    const BlockSlot& target = *script[1]->Input("target");
    EXPECT_EQ(target.value, whom);
    const auto options = dynamic_cast<const ChoiceField&>(*target.field).Options();
    // The count is compared with a bool: the option must be there exactly once, or not at all.
    EXPECT_EQ(std::ranges::count(options, "User who triggered event", &ChoiceField::Option::value), offers) << hat;
  }
}

// However many pages a scene has.
TEST(PagesOfAScene, AreListedInFoldableGroups) {
  Stage stage{StartQuelt};
  Screen::Set({1600, 1000});
  PageManager& pages = stage.Add("World").Add<PageManager>();
  for (const char* name : {"b", "A", "c", "à la fin"}) pages.CreatePageWithoutBroadcast(name);
  Node& editor = stage.Add("Editor");
  editor.Add<CommandsManager>();
  stage.Frame();
  CommandsManager::Toggle();
  stage.Run(0.1);
  // Reads the rows as they are seen, from top to bottom: the height is negated because y grows
  // upwards. Hidden rows and spacers are left out.
  auto rows = [&] {
    std::vector<std::pair<float, std::string>> seen;
    for (Node* row : editor.Find("PagesScroll")->Below<ScrollView>()->content()->node().children()) {
      if (row->shown() && row->name != "Spacer") seen.emplace_back(-row->position().y, row->name);
    }
    std::ranges::sort(seen);
    std::string names;
    for (const auto& [y, name] : seen) names += (names.empty() ? "" : ", ") + name;
    return names;
  };
  // Neither capitals nor accents count in the order: "à la fin" stands between "A" and "b".
  EXPECT_EQ(rows(), "Page (A), Page (à la fin), Page (b), Page (c)");
  pages.GetPageByName("b")->GroupName = "Zeta";
  pages.GetPageByName("c")->GroupName = "alpha";
  // The same group name in other letters joins the group of "c", which keeps its heading "alpha"
  // instead of getting a second one.
  for (int i = 0; i < 500; ++i) pages.CreatePageWithoutBroadcast("Many " + std::to_string(i)).GroupName = "ALPHA";
  pages.RenamePageWithoutBroadcast(*pages.GetPageByName("c"), "Last");
  stage.Run(0.1);
  // All groups begin folded. Pages without a group come last, under the empty name.
  EXPECT_EQ(rows(), "Group (alpha), Group (Zeta), Group ()");
  stage.Click("Group (Zeta)");
  stage.Run(0.1);
  EXPECT_EQ(rows(), "Group (alpha), Group (Zeta), Page (b), Group ()");
  stage.Click("Group (alpha)");
  stage.Run(0.1);
  std::string first = rows();
  EXPECT_TRUE(first.starts_with("Group (alpha), Page (Last), Page (Many 0), Page (Many 1), Page (Many 10)")) << first;
  // The open group has 501 pages, but only the rows near the visible part exist. The number of
  // commas shows how many were built.
  EXPECT_LT(std::ranges::count(first, ','), 40);
  // A scroll position of zero is the lower end, so the last pages of the long group and everything
  // after it have to appear.
  editor.Find("PagesScroll")->Below<ScrollView>()->SetPosition({0, 0});
  stage.Run(0.1);
  EXPECT_TRUE(rows().ends_with("Page (Many 99), Group (Zeta), Page (b), Group ()")) << rows();
  UnifiedPageDocument another;
  another.PageId = another.PageName = "Zoo";
  another.GroupName = "Zeta";
  pages.Take(another);
  stage.Run(0.1);
  EXPECT_TRUE(rows().ends_with("Group (Zeta), Page (b), Page (Zoo), Group ()")) << rows();
}

TEST(PagesOfAScene, BlocksFollowANewName) {
  Stage stage{StartQuelt};
  PageManager& pages = stage.Add("World").Add<PageManager>();
  PageData& intro = pages.CreatePageWithoutBroadcast("Intro", "intro");
  UnifiedPageDocument page;
  page.PageId = "end";
  page.PageName = "End";
  // The block that names the page stands inside a loop below a hat, so a rename that looked only
  // at the outermost blocks would miss it.
  page.Roots = {AtStart({Block("control_repeat", {{"count", 1}}, {{Block("pages_run_page", {{"page", "Intro"}})}})})};
  pages.Take(page);
  pages.RenamePageWithoutBroadcast(intro, "Welcome");
  const std::string stored = Record::Write(*ProjectRepository::Instance().TryGetPage("end"));
  // The quotes belong to the searched text, so a whole value has to match and not just a part of a
  // longer one.
  EXPECT_NE(stored.find("\"Welcome\""), std::string::npos) << stored;
  EXPECT_EQ(stored.find("\"Intro\""), std::string::npos) << stored;
}

// As others have changed it while the line was down, or as an older copy of the page had it.
TEST(PagesOfAScene, VariablesBeginAsTheNewestCopySays) {
  Stage stage{StartQuelt};
  PageManager& pages = stage.Add("World").Add<PageManager>();
  UnifiedPageDocument page;
  page.PageId = page.PageName = "game";
  // Gives both variables the same default, so what differs later comes from the game alone.
  const auto take = [&](const char* lives) {
    page.Variables = {{"lives", "int", lives}, {"left", "int", lives}};
    pages.Take(page);
  };
  take("3");
  VariablesManager& variables = *pages.GetPage("game")->VariablesManager;
  // Only "left" is changed by the game. When the newer copy says 5, the untouched "lives" follows
  // at once, while "left" keeps its 1 until it is reset.
  variables.GetVariableByKey("left")->ChangeIntValue(1);
  take("5");
  EXPECT_EQ(variables.GetVariableByKey("lives")->Int(), 5);
  EXPECT_EQ(variables.GetVariableByKey("left")->Int(), 1) << "the game goes on";
  variables.ResetAllToDefault();
  EXPECT_EQ(variables.GetVariableByKey("left")->Int(), 5);
  EXPECT_EQ(pages.Document("game")->Variables[0].Default, "5") << "or the next save would bring back the old one";
}

// On a phone's window. To the side a block comes out of the palette, up and down that scrolls.
TEST_F(Editor, TwentyBlocksAreWrittenWithOneFinger) {
  Screen::Set({1200, 540});
  AsPhone(stage);
  BlockPalette& palette = BlockPalette::Build(root);
  palette.node().Need<Box>().SetAnchors({0, 0}, {0, 1}).SetPivot({0, 0.5f}).SetOffsetMin({0, 0}).SetOffsetMax({300, 0});
  root.Child("Over")->SetIndex(5);
  Show({Named(Block("events_when_page_starts"), "hat")});
  stage.Tap("Category (Control)");
  stage.Run(0.5);
  for (size_t i = 0; i < 20; ++i) {
    // Looked up anew each time. The new block goes directly below the hat and pushes the earlier
    // ones down, so the target stays in view however long the script gets.
    const Vector3 shown = stage.Find("control_wait_seconds").position();
    const Vector2 from{shown.x + 12, shown.y - 16}, to = At("hat", {18, -86});
    for (int step = 0; step <= 8; ++step) stage.Touch(Lerp(from, to, static_cast<float>(step) / 8));
    stage.LiftFinger();
    stage.Run(0.1);
    // The hat and i + 1 new blocks: a swipe that scrolled the palette instead of taking out a
    // block fails here at once.
    ASSERT_EQ(workspace->Count(), i + 2);
  }
  const std::string all = Shape();
  EXPECT_EQ(workspace->stacks().size(), 1u) << all;
  UndoRedoManager& history = UndoRedoManager::Instance();
  // One undo for each swipe leads back to the lone hat, so no drag may have made more than one
  // step.
  for (int i = 0; i < 20; ++i) history.Undo();
  EXPECT_EQ(Shape(), "hat");
  for (int i = 0; i < 20; ++i) history.Redo();
  EXPECT_EQ(Shape(), all);
}

// From an empty page to something that happens in the room, and is kept.
TEST(EditorInARoom, WhatIsDraggedTogetherHappens) {
  Visitor mila;
  Stage& stage = mila.stage;
  Screen::Set({1920, 1080});
  ASSERT_TRUE(mila.EnterStudio());
  ASSERT_TRUE(mila.Until([] { return PageManager::Instance && !PageManager::Instance->Pages().empty(); }));
  CommandsManager::Toggle();
  mila.Run(0.2);
  // The part of the window's width that the camera draws into, from 0 to 1. Open, the editor
  // leaves it about a quarter; with the pages hidden, the camera has the whole width again.
  const auto shownWidth = [] { return Camera::Main()->viewport.width; };
  EXPECT_NEAR(shownWidth(), 0.24, 0.01) << "the room is beside the blocks";
  stage.Click("NewProject");
  stage.Click("HidePages");
  EXPECT_EQ(shownWidth(), 1);
  // Searches for the block first, so that its row is in sight, and then drags it in five moves.
  // The time between runs through the visitor, so that the room goes on as well.
  auto drag = [&](const char* search, const char* block, Vector2 to) {
    CommandsManager& editor = *CommandsManager::Instance;
    TextField& field = *editor.node().Find("SearchInput")->Below<TextField>();
    field.SetText(search);
    mila.Run(0.2);
    Vector3 at = editor.node().Find(block)->position();
    Vector2 from{at.x + 8, at.y - 40};
    stage.MoveMouse(from);
    stage.HoldMouse(true);
    for (int i = 1; i <= 5; ++i) stage.MoveMouse(Lerp(from, to, static_cast<float>(i) / 5));
    stage.HoldMouse(false);
    mila.Run(0.1);
  };
  drag("page starts", "events_when_page_starts", {600, 800});
  // Let go 4 to the right of and 70 below the point used for the first block. Both are gripped at
  // the same offset, so it comes to hang below the hat, which the single stack proves.
  drag("change by", "variables_change_variable", {604, 730});
  Workspace& workspace = *Workspace::Instance;
  ASSERT_EQ(workspace.stacks().size(), 1u);
  ASSERT_EQ(workspace.Count(), 2u);
  Variable& stars = VariablesManager::Instance().AddVariable("stars", VariableType::Int, "2");
  BlockView& change = *workspace.stacks()[0]->blocks[1];
  workspace.SetValue(change, *change.Input("variable"), "stars");
  stage.Click("Play");
  // The variable begins at 2 and the block adds its default of 1. Seeing 3 proves that the script
  // as dragged together has really run.
  EXPECT_TRUE(mila.Until([&] { return stars.Int() == 3; }, 10));
  EXPECT_EQ(CommandsManager::Instance->kept(), CommandsManager::Kept::Saved);
  EXPECT_FALSE(Workspace::MayEdit());
  ASSERT_TRUE(mila.Until([] { return CommandsManager::Instance->node().Find("Banner")->shown(); }, 2));
  mila.Run(1);
  stage.Click("Right/Stop");
  // Stop both resets the variable to its default and gives editing back, so both are awaited
  // together.
  EXPECT_TRUE(mila.Until([&] { return stars.Int() == 2 && Workspace::MayEdit(); }, 10));
  const auto offersToRun = [&] { return stage.Has("Toast/Action"); };
  Quelt::UI::QueltLoc::SetLanguage("fr");
  mila.Run(0.5);
  // A change of language must not pass for closing the editor, since closing is what brings up the
  // offer to run the page.
  EXPECT_TRUE(CommandsManager::EditorShown() && !offersToRun()) << "nobody has closed it";
  Quelt::UI::QueltLoc::SetLanguage("en");
  mila.Run(0.5);
  stage.Click("Close");
  mila.Run(0.5);
  EXPECT_TRUE(!CommandsManager::EditorShown() && offersToRun());
  mila.GoHome();
}

}  // namespace
