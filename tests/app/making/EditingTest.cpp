// Selecting, changing and undoing, without a picture.
#include <gmock/gmock.h>

#include "app/making/editing/EditSession.h"
#include "app/making/editing/EditTransformWriter.h"
#include "app/making/editing/handles/PivotGridPolicy.h"
#include "app/making/editing/state/EditStateCodec.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Editing;
using testing::ElementsAre;

namespace {

// A target whose every answer the test sets by hand. Asking for authority is only counted; it
// comes when the test grants it, so refusals and delays can be played without a room.
struct EditedThing final : IEditTarget {
  std::string Id() const override { return node().name; }
  bool IsAlive() const override { return !Ended() && alive; }
  std::optional<Bounds> RestBounds() const override { return {}; }
  const EditObjectState& State() const override { return state; }
  void ApplyState(const EditObjectState& next) override { state = next; }
  bool IsNetworked() const override { return shared; }
  bool HasAuthority() const override { return ours; }
  void RequestAuthority() override { ++requests; }
  // Moves without looking at authority. Where a write is held back in these tests, it is therefore
  // the writer or the history that did it.
  void MoveTo(const EditPose& pose) override { pose.PutOn(node()); }
  void Give(bool toUs) {
    // The flag changes before the signal, so whoever listens and asks HasAuthority gets the new
    // answer. Tests that set ours directly change it without any signal.
    ours = toUs;
    AuthorityChanged();
  }
  void Remove() {
    // The node stays; only the target says that it is gone.
    alive = false;
    Despawned();
  }
  EditObjectState state;
  bool alive = true, shared = false, ours = false;
  int requests = 0;
};

// The session is built from the authority and the history, so it must be declared after them.
// Members also go in reverse order, which ends the session before the two it refers to.
struct EditingTest : testing::Test {
  Stage stage;
  Own<EditAuthority> authority = Make<EditAuthority>();
  Own<EditHistory> history = Make<EditHistory>();
  Own<EditSession> session = Make<EditSession>(*authority, *history);
  // The keys announced by both the authority and the session, in the order they came.
  std::vector<std::string> said;

  EditingTest() {
    session->SetEditing(true);
    authority->Announced.Listen(authority.Get(), [this](const char* key) { said.emplace_back(key); });
    session->Announced.Listen(session.Get(), [this](const char* key, const auto&) { said.emplace_back(key); });
  }
  EditedThing& Add(const char* name, bool shared = false, bool ours = false) {
    auto& thing = stage.Add(name).Add<EditedThing>();
    thing.shared = shared;
    thing.ours = ours;
    return thing;
  }
  // Does what a drag does: grab, write, let go, and only then record the step. A command is pushed
  // when its change is already made, with the poses before and after it.
  void Move(EditedThing& thing, Vector3 to) {
    EditTransformWriter writer;
    writer.Begin(&thing);
    writer.Apply({to, {}, One});
    writer.End();
    history->Push(Make<EditTransformCommand>(std::vector{EditTransformStep{&thing, writer.Grabbed, writer.Written()}}));
  }
};

TEST_F(EditingTest, TheLastSelectedLeadsAndWhatGoesIsNoLongerSelected) {
  EditedThing &chair = Add("chair"), &table = Add("table"), &vase = Add("vase");
  std::vector<std::string> leading;
  // Notes a name only when another thing leads. Selecting the chair twice, or taking it out while
  // the vase leads, must therefore add nothing.
  session->SelectionChanged.Listen(session.Get(),
                                   [&](IEditTarget* one) { leading.push_back(one ? one->Id() : "nothing"); });
  session->Select(&chair, 0);
  session->Select(&chair, 0);  // it is already
  session->ToggleSelect(&table, 0);
  session->ToggleSelect(&vase, 0);
  session->ToggleSelect(&chair, 0);  // out again; the others stay
  EXPECT_THAT(leading, ElementsAre("chair", "table", "vase"));
  // The lead falls back to the table, as the chair was taken out before.
  vase.Remove();
  EXPECT_EQ(session->Selection(), &table);
  // While held for picking there is no selection, and a click doesn't make one.
  session->HoldForPicking(true);
  session->Select(&chair, 0);
  EXPECT_EQ(session->Selection(), nullptr);
  session->HoldForPicking(false);
  session->SetTool(EditTool::Rotate);
  session->Select(&chair, 0);
  // Losing the right to edit ends editing, empties the selection and puts the tool back, and
  // editing can't be switched on again.
  session->SetCanEdit(false);
  EXPECT_FALSE(session->IsEditing() || session->Selection() || session->Tool() != EditTool::Select);
  session->SetEditing(true);
  EXPECT_FALSE(session->IsEditing());
}

TEST_F(EditingTest, AThingIsAskedForThreeTimesAndThenGivenUp) {
  EditedThing& chair = Add("chair", true);
  session->Select(&chair, 10);
  // Selecting asks at once, before the first tick, so 10 is entered by hand.
  std::vector<double> asked{10};
  // Requests go out at 10, 11 and 12, and a second after the last it counts as refused. Quarters
  // are exact in binary, so now meets 11, 12 and 13 precisely.
  for (double now = 10; now < 14; now += 0.25) {
    const int before = chair.requests;
    authority->Tick(now);
    if (chair.requests > before) asked.push_back(now);
    EXPECT_EQ(authority->State(), now < 13 ? EditAuthorityState::Claiming : EditAuthorityState::Refused) << now;
  }
  EXPECT_THAT(asked, ElementsAre(10, 11, 12));
  // Said once, although the ticks go on after the refusal.
  EXPECT_THAT(said, ElementsAre("edit.authority.not_yours"));
  // A new click starts the claim afresh, with a fourth request straight away.
  session->Select(&chair, 14);  // clicked again
  EXPECT_EQ(authority->State(), EditAuthorityState::Claiming);
  EXPECT_EQ(chair.requests, 4);
  chair.Give(true);
  EXPECT_TRUE(session->CanWriteSelection());
  // Lost, won and lost again: two more announcements join the first, and the last says that it was
  // taken over.
  chair.Give(false);
  chair.Give(true);
  chair.Give(false);
  EXPECT_EQ(authority->State(), EditAuthorityState::Lost);
  EXPECT_EQ(said.size(), 3u);
  EXPECT_EQ(said.back(), "edit.authority.taken_over");
}

TEST_F(EditingTest, UndoNeverGoesFurtherBackByItself) {
  EditedThing &chair = Add("chair"), &table = Add("table");
  Move(chair, {1, 0, 0});
  Move(table, {2, 0, 0});
  Move(chair, {3, 0, 0});
  // A difference of 2 millimetres is enough for the chair to count as changed by somebody else.
  chair.node().SetPosition({3, 0.002f, 0});  // by somebody else
  // The newest entry no longer fits and is dropped, but the undo stops there. The table's move is
  // older and waits for the next call.
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Stale);
  EXPECT_EQ(table.node().position().x, 2) << "nobody asked for that yet";
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  EXPECT_EQ(table.node().position(), Vector3{});
  // What is left would take the chair from 1 back to 0, but it stands at 3. With no entry that
  // still fits, the outcome is AllStale, and after that the history is empty.
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::AllStale);
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Empty);
  EXPECT_EQ(chair.node().position(), (Vector3{3, 0.002f, 0}));
  EXPECT_EQ(history->Redo(), EditHistoryOutcome::Applied);
  EXPECT_EQ(table.node().position().x, 2);

  // What isn't ours is asked for, and undone the next time.
  table.shared = true;
  // The entry is kept while the table is asked for, so the same undo works once it is ours.
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::NotYours);
  EXPECT_EQ(table.requests, 1);
  table.ours = true;
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  EXPECT_EQ(table.node().position(), Vector3{});

  history->Clear();
  // More moves than the history holds: the count stays at its limit.
  for (int i = 0; i < 70; ++i) Move(chair, {0, 0, static_cast<float>(i)});
  EXPECT_EQ(history->UndoCount(), EditHistory::MaxEntries);
  DestroyNow(chair.node());
  // Every entry left is about the chair, so a single undo finds that none can be used.
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::AllStale);
}

TEST_F(EditingTest, UndoLeavesAloneOnlyWhatOthersHaveChanged) {
  EditedThing &chair = Add("chair"), &table = Add("table");
  const EditPose moved{{1, 0, 0}, {}, One};
  std::vector<EditTransformStep> steps;
  for (EditedThing* thing : {&chair, &table}) {
    steps.push_back({thing, thing->Pose(), moved});
    // Moved by hand, since pushing a command doesn't carry it out.
    moved.PutOn(thing->node());
  }
  history->Push(Make<EditTransformCommand>(std::move(steps)));
  chair.node().SetPosition({2, 0, 0});  // by somebody else
  // Each step is judged by itself. The chair is at 2 and not at 1 as recorded, so it is passed
  // over, while the table goes back to 0. The redo leaves the chair alone in the same way.
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  EXPECT_EQ(table.node().position(), Vector3{});
  EXPECT_EQ(history->Redo(), EditHistoryOutcome::Applied);
  EXPECT_EQ(table.node().position().x, 1);
  EXPECT_EQ(chair.node().position().x, 2);
}

TEST_F(EditingTest, WhatIsOfferedTooEarlyIsWrittenOnceItIsOurs) {
  EditedThing& chair = Add("chair", true);
  EditTransformWriter writer;
  writer.Begin(&chair);
  EXPECT_FALSE(writer.Apply({{1, 0, 0}, {}, One}));
  EXPECT_EQ(chair.node().position(), Vector3{});
  // Set without a signal, so End has to look for itself whether it may now write the pose that
  // Apply turned down.
  chair.ours = true;
  writer.End();
  EXPECT_EQ(chair.node().position().x, 1);
}

TEST_F(EditingTest, AChangeGoesToAllThatAreSelectedAndOurs) {
  EditedThing &chair = Add("chair"), &table = Add("table", true), &vase = Add("vase");
  // The vase comes last and so leads, which is why the change below starts from its state.
  for (EditedThing* thing : {&chair, &table, &vase}) session->ToggleSelect(thing, 0);
  // All three still have the default state, so there is no block in which they differ.
  EXPECT_EQ(session->SharedBlocks(), EditStateBlocks::All);
  EditObjectState next = vase.state;
  next.Identity.Name = "Vase";
  next.Appearance = next.Appearance.WithTint({1, 0, 0});
  session->EditAll(next);
  // The table is shared but not ours, so it is left out, and the creator is told that the change
  // was only partly applied.
  EXPECT_TRUE(chair.state.Appearance.HasTint && vase.state.Appearance.HasTint && !table.state.Appearance.HasTint);
  // A name goes to one thing only, the tint to all that can be written. Had both been named, this
  // would read "VaseVase".
  EXPECT_EQ(chair.state.Identity.Name + vase.state.Identity.Name, "Vase");
  EXPECT_THAT(said, ElementsAre("edit.authority.partly_applied"));
  // The table lacks the tint and just one thing has the name, so these two blocks no longer agree.
  EXPECT_EQ(session->SharedBlocks(), ~(EditStateBlocks::Identity | EditStateBlocks::Appearance));
  EXPECT_EQ(history->UndoCount(), 1u);
  EXPECT_EQ(history->Undo(), EditHistoryOutcome::Applied);
  EXPECT_TRUE(chair.state.IsDefault() && vase.state.IsDefault());
}

TEST(EditState, WritesOnlyWhatIsUnusual) {
  EditObjectState red;
  red.Appearance = red.Appearance.WithTint({1, 0, 0});
  EditObjectState shifted;
  shifted.Transform = shifted.Transform.WithPivot({0.123456f, 0, -2});
  EditObjectState near;
  near.Interaction = near.Interaction.WithDistance(3.5f);
  EditObjectState heavy;
  heavy.Physics = heavy.Physics.WithMass(2);
  // existing is the document written into. Keys that the codec doesn't know survive, known ones at
  // their default are removed, and if nothing remains the text is empty. Pivots are limited and
  // rounded to four places: -2 becomes -0.5 and 0.123456 becomes 0.1235.
  const struct {
    const char* what;
    EditObjectState state;
    const char *existing, *written;
  } cases[] = {
      {"nothing", {}, "", ""},
      {"nothing any more", {}, R"({"v":1,"name":"Chair","appearance":{"tint":"#00ff00"}})", ""},
      {"somebody else's", {}, R"({"v":1,"theirs":[1]})", R"({"v":1,"theirs":[1]})"},
      {"red", red, "", R"({"v":1,"appearance":{"tint":"#ff0000"}})"},
      {"a pivot", shifted, "", R"({"v":1,"transform":{"pivot":[0.1235,0.0,-0.5]}})"},
      {"a distance", near, R"({"interaction":{"theirs":1}})",
       R"({"interaction":{"theirs":1,"distanceMeters":3.5},"v":1})"},
      {"physics, which are kept elsewhere", heavy, "", ""},
      {"over rubbish", red, "[1", R"({"v":1,"appearance":{"tint":"#ff0000"}})"},
  };
  for (const auto& one : cases) {
    const std::string written = EditStateCodec::Write(one.state, one.existing);
    EXPECT_EQ(written, one.written) << one.what;
    // Reading a document and writing it back must change nothing, or it would differ each time it
    // is saved.
    EXPECT_EQ(EditStateCodec::Write(EditStateCodec::Read(written), written), written) << one.what;
  }
}

TEST(EditState, ReadsWhatMakesSenseAndKeepsToTheLimits) {
  EditObjectState before;
  before.Transform = before.Transform.WithPivot({0.1f, 0.2f, 0.3f});
  before.Appearance = before.Appearance.WithTint({0, 1, 0});
  before.Identity.Name = "Chair";
  EXPECT_EQ(EditStateCodec::Read("no document", before), before);
  // Each value is judged by itself. In the pivot, 2 is cut to 0.5, "high" leaves the old 0.2, and
  // 0.25 is taken. A distance of 250 is cut to 100. A null name keeps the old one, but a tint that
  // can't be read takes the old tint away.
  const EditObjectState read = EditStateCodec::Read(
      R"({"name":null,"transform":{"pivot":[2,"high",0.25]},"interaction":{"distanceMeters":250},"appearance":{"tint":"red-ish"}})",
      before);
  EXPECT_EQ(read.Identity.Name, "Chair");
  EXPECT_EQ(read.Transform.Pivot, (Vector3{0.5f, 0.2f, 0.25f}));
  EXPECT_EQ(read.Interaction.DistanceMetres, 100);
  EXPECT_FALSE(read.Appearance.HasTint);
}

TEST(EditState, PivotsStandOnTheGridOrBesideIt) {
  EXPECT_EQ(PivotGridPolicy::PivotFor(0, 0), (Vector3{-0.5f, 0.5f, 0.5f}));
  // Cells count by rows from the top left, and cell / 3 runs through the three depths as well.
  // Both must be read back from the same pivot without disturbing each other.
  for (int cell = 0; cell < 9; ++cell) {
    EXPECT_EQ(PivotGridPolicy::TryReadCell(PivotGridPolicy::PivotFor(cell, cell / 3)), cell);
    EXPECT_EQ(PivotGridPolicy::TryReadDepth(PivotGridPolicy::PivotFor(cell, cell / 3)), cell / 3);
  }
  // Cell 7 is the middle of the lowest row: 2 * 3 + 1. An x of 0.0009 still counts as 0, while 0.2
  // lies between the columns and belongs to no cell.
  EXPECT_EQ(PivotGridPolicy::TryReadCell({0.0009f, -0.5f, 0}), 7);
  EXPECT_EQ(PivotGridPolicy::TryReadCell({0.2f, -0.5f, 0}), std::nullopt);
}

}  // namespace
