// A maker does this and that by chance. Undo takes all of it back, redo brings it again, and so it is saved.
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/saving/SceneRecords.h"
#include "app/making/saving/SceneSaver.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRecords.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;

namespace {

// One run of random work in a space of its own. The parameter seeds the random numbers, so a seed
// that fails can be run again, and done keeps the list of deeds for the message.
struct AnyWork : testing::TestWithParam<int> {
  static constexpr int Deeds = 8;
  // Stays ahead of stage, which refers into it: members are made in the order in which they are
  // declared.
  OwnSpace space{Level()};
  Stage& stage = space.stage;
  Random chance{static_cast<uint64_t>(GetParam())};
  std::string done;

  static TP Level() {
    TP level = ElementsTest::Level();
    SceneRecords::EachList(level, [](auto& list) {
      for (auto& record : list) record.isActive = true;
    });
    return level;
  }

  using File = std::map<std::string, std::shared_ptr<IQueltRecord>>;
  // Saves the space and returns what was kept, by record number. A number that occurs twice fails
  // here, as the map could hold just one of the two.
  File Saved() {
    EXPECT_TRUE(space.KeepAll()) << done;
    File file;
    SceneRecords::Each(space.Saved(), [&](const auto& record) {
      // Copied in its own type, so that later work in the space cannot change a state that was
      // taken earlier.
      auto copy = std::make_shared<std::decay_t<decltype(record)>>(record);
      EXPECT_TRUE(file.emplace(*copy->randomNumber, copy).second) << "twice: " << *copy->randomNumber << done;
    });
    return file;
  }
  // Empty when both states are alike, otherwise one line for each record that is gone, changed or
  // new. Tests compare it with "", so a failure prints exactly what differs.
  static std::string Difference(const File& was, const File& is) {
    std::string all;
    for (const auto& [id, record] : was) {
      const auto now = is.find(id);
      std::vector<std::string> groups;
      if (now == is.end()) {
        all += "\n  gone: " + id;
      } else if (const int32_t what = QueltObjectRecord::Diff(*record, *now->second, &groups)) {
        all += "\n  other: " + id + " " + std::to_string(what);
        for (const std::string& group : groups) all += " " + group;
      }
    }
    // The first loop follows the older state and cannot meet a record that was added since, hence
    // this second one.
    for (const auto& [id, record] : is) {
      if (!was.contains(id)) all += "\n  new: " + id + " " + record->RecordProps();
    }
    return all;
  }

  // The list must not be empty, which callers make sure of first. The result refers into that
  // list.
  template <class T>
  const T& OneOf(const std::vector<T>& all) {
    return all[static_cast<size_t>(chance.Below(static_cast<int>(all.size())))];
  }
  // The condition never comes true, so the whole time passes while frames go on.
  void Run(double seconds) {
    space.Until([] { return false; }, seconds);
  }
  void Press(Key key) {
    stage.Press(Key::LeftControl, key);
    Run(0.4);
  }
  void Wait(auto task) {
    EXPECT_TRUE(space.Until([&] { return task.Done(); })) << done;
  }
  // Does one random thing to one random element and returns words for it. Where a return has a
  // comma, the deed is done first and the text is what comes back.
  std::string Deed() {
    std::vector<QueltEditTarget*> things;
    for (QueltEditTarget* target : QueltEditTarget::All()) {
      // Surroundings are left out, so they are neither deleted nor painted here.
      if (!target->IsSurroundings()) things.push_back(target);
    }
    if (things.empty()) return Press(Key::Z), "undo, as nothing is left";
    QueltEditTarget& target = *OneOf(things);
    RuntimeMadeObject& thing = target.element();
    // Copied beforehand, because the element may be gone by the time the words are put together.
    const std::string name = thing.objectApiID;
    QueltEditPresenter::Ensure().Session().Select(&target, Clock::RealTime());
    // Waits up to three seconds for leave to write; the deed is tried either way.
    space.Until([&] { return target.CanWrite(); }, 3);
    // The order of draws makes up the story of a seed. A further case, or one more draw in a case,
    // gives the seeds below other stories.
    const auto deed = chance.Below(13);
    switch (deed) {
      case 0: return stage.Press(Key::Delete), "delete " + name;
      case 1: return Press(Key::D), "duplicate " + name;
      case 2:
        QueltEditPresenter::Ensure().Session().EditEach([&](Quelt::Editing::EditObjectState& state) {
          // The height of the pivot becomes 0, 0.25 or 0.5.
          state.Transform = state.Transform.WithPivot({0.5f, static_cast<float>(chance.Below(3)) * 0.25f, 0});
        });
        return "another pivot for " + name;
      case 3: return QueltRecords::Rename(thing, "Name " + std::to_string(chance.Below(99))), "rename " + name;
      case 4: {
        QueltElementProps props = thing.Props().Copy();
        props.SetPaint({chance.Below(10) / 10.0f, 0.5f, 0.2f});
        props.volume = chance.Below(10) / 10.0f;
        thing.SetElementProps(props.Write());
        return "paint " + name;
      }
      case 5:
      case 6: {
        // Both cases share the way: 5 picks from the roles the element could still take, 6 from
        // those it has.
        const bool gets = deed == 5;
        const auto roles = gets ? QueltObjectRoles::Open(thing) : QueltObjectRoles::Held(thing);
        if (roles.empty()) return "no role for " + name;
        const ObjectRole& role = *OneOf(roles);
        gets ? QueltObjectRoles::Make(role, thing) : QueltObjectRoles::RemoveNow(role, thing);
        return name + (gets ? " becomes " : " is no ") + role.id;
      }
      case 7: {
        auto draft = QueltPlayers::Edit();
        draft->roles.emplace_back().id = "r" + std::to_string(chance.Below(99));
        QueltPlayers::SaveSetup(draft);
        return "a role for players";
      }
      case 8:
        Wait(QueltRecords::Create(QueltObjectives::Kind, {{"tasks", Json::array()}}, "Tasks", QueltRecords::Nowhere));
        return "tasks";
      case 9: {
        QueltSceneChanges& changes = QueltSceneChanges::Ensure();
        if (!changes.CountNow()) return "nothing to discard";
        // A copy, as reverting may change the list it comes from.
        const auto entry = OneOf(changes.Entries());
        Wait(QueltSceneChanges::Revert({entry}));
        return "discard what changed of " + entry.Id;
      }
      case 10: return Press(Key::Z), "undo";
      case 11: return Wait(SceneSaver::Instance->LoadSaved()), "discard all";
      // Left for 12, the last number drawn. Saving in the midst of the work must not harm the
      // steps that can be undone.
      default: return Saved(), "save";
    }
  }
  void Work() {
    for (int i = 0; i < Deeds; ++i) {
      // The words are added once the deed is through, so a failure within it lists just the deeds
      // before.
      done += "\n  " + Deed();
      Run(0.8);
      // A deed may leave something open over the editor. Up to three presses of Escape put it
      // away, as the next deed needs the keys.
      for (int k = 0; k < 3 && QueltEditPresenter::IsCovered(); ++k) {
        stage.Press(Key::Escape);
        Run(0.4);
      }
    }
  }
};

// Takes the saved state before and after the work, then goes back and forth between them by the
// keys. Finally it leaves, forgets the rooms and enters again, so that the last comparison sees
// what was really kept.
TEST_P(AnyWork, IsUndoneAndRedone) {
  SCOPED_TRACE("seed " + std::to_string(GetParam()));
  ASSERT_TRUE(space.Enter());
  Run(1);
  const File first = Saved();
  Work();
  const File last = Saved();
  auto& history = QueltEditPresenter::Ensure().History();
  int undone = 0;
  // The limit of 60 ends the loop if undoing should make new steps to undo.
  for (; history.CanUndo() && undone < 60; ++undone) Press(Key::Z);
  EXPECT_EQ(Difference(first, Saved()), "") << "after undo of" << done;
  // Redoes no more steps than were undone. Saving in between must leave them in place.
  for (int i = 0; i < undone && history.CanRedo(); ++i) Press(Key::Y);
  EXPECT_EQ(Difference(last, Saved()), "") << "after redo of" << done;
  ASSERT_TRUE(space.GoHome());
  space.ForgetRooms();
  ASSERT_TRUE(space.Enter());
  EXPECT_EQ(Difference(last, Saved()), "") << "seen again, after" << done;
}
INSTANTIATE_TEST_SUITE_P(Seeds, AnyWork, testing::Values(6, 8, 9, 13));

TEST(Copying, IsUndoneHoweverSoonOneWantsThat) {
  OwnSpace space(ElementsTest::Level());
  ASSERT_TRUE(space.Enter());
  const size_t before = RuntimeMadeObject::All->size();
  // Undo comes at once, shortly after, or when the copy has had some time.
  for (const double later : {0.0, 0.05, 0.3}) {
    QueltEditPresenter::Ensure().Session().Select(QueltEditTarget::Find("13"), Clock::RealTime());
    space.stage.Press(Key::LeftControl, Key::D);
    if (later > 0) space.Until([] { return false; }, later);
    space.stage.Press(Key::LeftControl, Key::Z);
    // Long enough for a copy that arrives late to be counted, should the undo have missed it.
    space.Until([] { return false; }, 1.5);
    EXPECT_EQ(RuntimeMadeObject::All->size(), before) << later << " seconds later";
  }
}

}  // namespace
