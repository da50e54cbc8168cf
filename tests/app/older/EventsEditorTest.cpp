// Changing events and tasks of scenes from before the scripts.
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/activity/counters/CounterVariable.h"
#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/session/UserData.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/making/panels/CreatorPick.h"
#include "app/older/editor/EventsListView.h"
#include "app/older/editor/QueltEventsScenariosUiManager.h"
#include "app/older/editor/QueltTriggerEventsUiManager.h"
#include "app/older/events/OlderRoom.h"
#include "app/older/events/QueltEventsScenarios.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"
#include "tests/support/app/SmallWeb.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

using Events = QueltTriggerEventManager;

// Works on the editor for older scenes through its form, its list and its tabs, and checks the
// result in the stored events and tasks. The fixture starts the program on a stage with three
// things that events can name, and signs in someone who may edit. Event gives a complete event
// that a test can store or spoil in one place; the form takes it with Edit and stores it with
// PhotonCreateEvent if nothing is missing. The interface follows a little later, so tests let the
// stage run before they look at it.
struct EventsEditorTest : testing::Test {
  Stage stage{StartQuelt};

  EventsEditorTest() {
    // Without this right the window doesn't open, as the last test shows.
    UserData::Instance->isAdmin = true;
    QueltCreatorNet::SetRoomInfo(OlderRoom::ReadKey, "1");
    Put("bell", "Bell");
    Put("lamp", "Lamp");
    // The counter makes "score" something that steps such as AddToCounter can aim at. "lamp" has
    // none.
    Put("score", "Score").Add<CounterVariable>();
  }
  // Events refer to a thing by its objectApiID, while myName is what people read. That is why the
  // events below say "bell" and not "Bell".
  Node& Put(const char* id, const char* name) {
    Node& thing = stage.Add(name);
    RuntimeMadeObject& element = thing.Add<RuntimeMadeObject>();
    element.objectApiID = id;
    element.myName = name;
    thing.Add<ObjectSelectorItem>();
    return thing;
  }
  // Passes every check of the form as it is: a click on the bell shows the lamp. If a check is
  // added to the form, this event has to meet it too, or the tests that store it through the form
  // fail.
  static QueltEventTrigger Event(const std::string& id, const std::string& group = "") {
    return {.id = id,
            .eventName = "Event " + id,
            .description = "Rings once",
            .groupName = group,
            .trigger = "ClickObject",
            .mainObject = "bell",
            .targetObjects = {{.isEvent = true, .kind = "ShowObject", .target = "lamp"}}};
  }
  QueltEventsScenariosUiManager& Open() {
    auto& window = QueltEventsScenariosUiManager::Ensure();
    window.Open();
    stage.Run(0.2);
    return window;
  }
  std::string Says(std::string_view label) { return stage.Find(label).Below<Label>()->text(); }
};

// Each case spoils one thing in a good event, so the message can come from that alone.
TEST_F(EventsEditorTest, WhatIsMissingIsSaidAndNothingIsSent) {
  auto& form = QueltTriggerEventsUiManager::Ensure();
  const auto with = [](auto change) {
    QueltEventTrigger event = Event("1");
    change(event);
    return event;
  };
  using E = QueltEventTrigger;
  // The step is added after the good one of Event, which makes it the second. The names with
  // Step_2 further down rely on that.
  const auto step = [&](DoubleTarget step) { return with([&](E& event) { event.targetObjects.push_back(step); }); };
  // "é1" has two letters but three bytes in UTF-8, so it shows that letters are counted. A
  // description of 41 characters is one too many. "-1" and "many" are no values a counter step can
  // use, and "gone" is the id of a thing that isn't there.
  const std::pair<E, const char*> cases[]{
      {with([](E& e) { e.eventName = "é1"; }), "Name must be at least 3 letters"},
      {with([](E& e) { e.description = ""; }), "You need a description for your task"},
      {with([](E& e) { e.description = std::string(41, 'x'); }), "Use 40 characters at most."},
      {with([](E& e) { e.trigger = ""; }), "You must select a trigger"},
      {with([](E& e) { e.mainObject = ""; }), "You must select an object"},
      {with([](E& e) { e.targetObjects.clear(); }), "You need to add at least one event"},
      {step({.kind = "AddToCounter", .target = "score", .AdditionalTargetName = "-1"}), "You must select a value"},
      {step({.kind = "AddToCounter", .AdditionalTargetName = "1"}), "You must select a target"},
      {step({.isEvent = false, .kind = "IsCounterBigger", .target = "score", .AdditionalTargetName = "many"}),
       "You must select a value"},
      {step({.target = "lamp"}), "You must select an event"},
      {step({.isEvent = false, .target = "lamp"}), "You must select a condition"},
      {step({.kind = "HideObject"}), "You must select a target"},
      {step({.kind = "RollDice"}), "You need to select a target at least"},
      {step({.kind = "HideObject", .target = "gone"}), "This object was deleted. Choose another one."},
  };
  for (const auto& [event, message] : cases) {
    form.Edit(event);
    form.PhotonCreateEvent();
    EXPECT_EQ(Says("QueltOlderEvents/Card/Details/Foot/Error"), message);
  }
  const std::pair<DoubleTarget, const char*> marked[]{{{.target = "lamp"}, "Step_2/Kind/Wrong"},
                                                      {{.kind = "HideObject"}, "Step_2/Target/PickField/Wrong"}};
  for (const auto& [wrong, field] : marked) {
    form.Edit(step(wrong));
    stage.Run(0.1);  // the steps of the event before are gone
    form.PhotonCreateEvent();
    EXPECT_TRUE(stage.Has(field) && stage.Has("Step_2/Why")) << "the message doesn't say which field it means";
  }
  // The message goes away by itself after about three seconds.
  stage.Run(3.1);
  EXPECT_EQ(Says("QueltOlderEvents/Card/Details/Foot/Error"), "");
  // None of the sixteen attempts above may have stored anything.
  EXPECT_TRUE(Events::queltEventsList().empty());

  // Exactly 40 characters are still allowed, which together with the 41 above fixes the limit.
  form.Edit(with([](E& e) { e.description = std::string(40, 'x'); }));
  form.PhotonCreateEvent();
  EXPECT_EQ(Events::queltEventsList().size(), 1u);
}

TEST_F(EventsEditorTest, AnEditKeepsWhatTheFormDoesNotAsk) {
  QueltEventTrigger stored = Event("1", "Morning");
  // The form has no field for these two values, so they survive only if it changes the stored
  // event instead of building a new one from its fields.
  stored.hideOnStart = true;
  stored.deleteOnTrigger = false;
  Events::Create(stored);
  auto& form = QueltTriggerEventsUiManager::Ensure();
  form.Edit(*Events::Find("1"));
  // The first text field of the form is the name.
  stage.Find("Details/Fields").Below<TextField>()->SetText("Ring the bell");
  form.PhotonCreateEvent();
  const auto changed = Events::Find("1");
  EXPECT_EQ(changed->eventName, "Ring the bell");
  EXPECT_TRUE(changed->hideOnStart && !changed->deleteOnTrigger);
  EXPECT_EQ(changed->Group(), "Morning");

  // A clone is stored under an id of its own, and its name begins like the old one but differs, so
  // that the two can be told apart. The steps are the same.
  form.CloneParams(*changed);
  form.PhotonCreateEvent();
  ASSERT_EQ(Events::queltEventsList().size(), 2u);
  const QueltEventTrigger& copy = *Events::queltEventsList().back();
  EXPECT_NE(copy.id, "1");
  EXPECT_TRUE(copy.eventName.starts_with("Ring the bell") && copy.eventName != "Ring the bell");
  EXPECT_EQ(copy.targetObjects, changed->targetObjects);
}

// Changing tabs hides the form but mustn't empty it. The event has no steps, so an error is
// showing when the tab is changed; it has to go out of sight with the form, and the draft has to
// be there on the way back.
TEST_F(EventsEditorTest, TheFormWaitsBehindTheTasks) {
  QueltEventsScenariosUiManager& window = Open();
  auto& form = QueltTriggerEventsUiManager::Ensure();
  QueltEventTrigger half = Event("1");
  half.targetObjects.clear();
  form.Edit(half);
  form.PhotonCreateEvent();
  stage.Run(0.1);
  ASSERT_TRUE(stage.Find("QueltOlderEvents/Card/Details/Foot/Error").shown());
  window.studio().OpenTab("tasks");
  EXPECT_FALSE(stage.Find("QueltOlderEvents/Card/Details/Foot/Error").shown());
  window.studio().OpenTab("events");
  EXPECT_TRUE(form.isUpdate());
  EXPECT_EQ(form.draft().eventName, "Event 1");
  EXPECT_TRUE(stage.Find("QueltOlderEvents/Card/Details/Foot/Send").shown());
}

TEST_F(EventsEditorTest, AGroupIsNamedBeforeItIsOne) {
  auto& form = QueltTriggerEventsUiManager::Ensure();
  form.Edit(Event("1", "Morning"));
  // Counts from the end because the number of groups changes: with four options, 1 picks index 3,
  // the entry for a new group, and 2 picks the one before it. The field is looked up at each call,
  // as the form may have rebuilt it.
  const auto choose = [&](int fromTheEnd) {
    auto* groups = stage.Shown("Details/Fields").Below<DropDown>();
    groups->SetValue(static_cast<int>(groups->options().size()) - fromTheEnd);
    stage.Run(0.5);
  };
  choose(1);
  ASSERT_TRUE(Quelt::UI::QueltPrompt::IsOpen());
  // While the name is being asked for, the draft keeps its old group, so breaking off there would
  // lose nothing.
  EXPECT_EQ(form.draft().Group(), "Morning");
  stage.Type("Evening");
  stage.Press(Key::Enter);
  stage.Run(0.5);
  EXPECT_EQ(form.draft().Group(), "Evening");
  // Now the last but one is "Evening", since the new name was put in before the entry for making
  // another.
  choose(2);
  EXPECT_EQ(form.draft().Group(), "Evening") << "it is offered, although no event has it yet";
}

// A colleague changes something while one is about to click.
TEST_F(EventsEditorTest, RowsChangeInPlace) {
  for (int i = 0; i < 200; ++i) Events::Create(Event(std::to_string(i), i < 3 ? "Morning" : ""));
  EventsListView& list = Open().list();
  ASSERT_TRUE(list.RowOf("0"));
  // The list has rows just for what is in view or near it, so RowOf may well give nothing for an
  // event that exists.
  EXPECT_FALSE(list.RowOf("199")) << "far out of view";
  // Keeps hold of the row to compare it later. After a rename and a deletion above it, event 1
  // must still have this very row, or a click could land on something that was just replaced.
  const Ref<TasksListElement> row = list.RowOf("1");
  QueltEventTrigger renamed = Event("1", "Morning");
  renamed.eventName = "Wake up";
  Events::Update(renamed);
  Events::Delete("0");
  stage.Run(0.1);
  EXPECT_EQ(list.RowOf("1"), row.Get());
  EXPECT_TRUE(stage.Has("Event"));

  list.ToggleCollapse("Morning");
  stage.Run(0.1);
  EXPECT_FALSE(list.RowOf("1"));
  Events::Create(Event("new", "Morning"));
  stage.Run(0.1);
  EXPECT_FALSE(list.RowOf("new")) << "the group stays folded";
  list.ToggleCollapse("Morning");
  // Capitals don't matter: this finds "Wake up" and nothing else.
  list.FilterTasksList("WAKE");
  stage.Run(0.1);
  EXPECT_TRUE(list.RowOf("1"));
  EXPECT_EQ(list.ShownEvents(), 1u);
  list.FilterTasksList("click");  // how it begins
  // One of the 200 was deleted and one was added, so all 200 are found by their trigger,
  // ClickObject. The number covers what is out of view as well.
  EXPECT_EQ(list.ShownEvents(), 200u);
}

TEST_F(EventsEditorTest, WhatOneLooksAtStaysWhenSomethingComesAbove) {
  // The group exists from the start, so what is added later brings three rows and no heading.
  Events::Create(Event("first", "Morning"));
  for (int i = 0; i < 100; ++i) Events::Create(Event(std::to_string(i)));
  EventsListView& list = Open().list();
  stage.Scroll("QueltOlderEvents/Card/Stage/Events", -20);
  stage.Run(1);
  std::string seen;
  // Takes the first row in view after scrolling and goes two further, so if that is 14, it watches
  // 16. A row at the very edge might leave the view through a small shift.
  for (int i = 10; i < 100 && seen.empty(); ++i)
    if (list.RowOf(std::to_string(i))) seen = std::to_string(i + 2);
  ASSERT_TRUE(list.RowOf(seen)) << seen;
  const float height = list.RowOf(seen)->node().position().y;
  for (const char* id : {"a", "b", "c"}) Events::Create(Event(id, "Morning"));
  stage.Run(0.2);
  ASSERT_TRUE(list.RowOf(seen));
  // Three rows came in above, so the list has to scroll by their height to keep this one where it
  // was, give or take 2.
  EXPECT_NEAR(list.RowOf(seen)->node().position().y, height, 2);
}

TEST_F(EventsEditorTest, AGroupStartsWithoutItsTasks) {
  for (const char* id : {"1", "2", "3"}) Events::Create(Event(id, "Morning"));
  Events::Create(Event("4"));
  Open();
  EXPECT_FALSE(QueltEventsScenariosUiManager::Ensure().CheckTimeField()) << "no time is written";
  stage.Find("Strip/Time").Below<TextField>()->SetText("90");
  // A click on a row makes the event a task, with the time that stands in the field.
  QueltEventsScenariosUiManager::Ensure().list().RowOf("2")->OnClickListTask();
  ASSERT_EQ(QueltEventsScenarios::queltOrderedEventsList().size(), 1u);
  EXPECT_EQ(QueltEventsScenarios::queltOrderedEventsList()[0].time, 90);
  QueltEventsScenariosUiManager::Run(Events::GetEventsByGroup("Morning"), true);
  std::string started;
  for (const auto& event : Events::queltEventsList()) started += event->isStarted ? event->id : "-";
  // Event 2 is left out because it is a task now, and 4 because it isn't in the group. That leaves
  // 1 and 3 started, written as "1-3-".
  EXPECT_EQ(started, "1-3-");
  QueltEventsScenariosUiManager::Run(Events::queltEventsList(), false);
  EXPECT_FALSE(Events::Find("1")->isStarted);
}

// The button asks for a time first and opens the choice of events only when there is one. The task
// then takes the written time, here 45.
TEST_F(EventsEditorTest, ATaskIsAddedWhereTheTasksAre) {
  Events::Create(Event("1"));
  auto& window = Open();
  window.studio().OpenTab("tasks");
  stage.Run(0.2);
  stage.Click("Strip/AddTask");
  EXPECT_FALSE(CreatorPick::IsOpen()) << "no time is written";
  stage.Find("Strip/Time").Below<TextField>()->SetText("45");
  stage.Run(1);  // the notice that asks for it leaves the button free
  stage.Click("Strip/AddTask");
  ASSERT_TRUE(CreatorPick::IsOpen());
  stage.Run(0.3);
  stage.Click("CreatorPick/Panel/Options/Viewport/Content/Option");
  stage.Run(0.2);
  ASSERT_EQ(QueltEventsScenarios::queltOrderedEventsList().size(), 1u);
  EXPECT_EQ(QueltEventsScenarios::queltOrderedEventsList()[0].time, 45);
}

// Without a service nothing can be saved.
TEST_F(EventsEditorTest, ASaveThatFailedSaysSo) {
  // Looks for a label with exactly this text, and only among those that are shown, as hidden ones
  // may still hold an older text.
  const auto says = [&](std::string_view text) {
    return std::ranges::any_of(stage.Find("QueltOlderEvents").AllBelow<Label>(),
                               [&](Label* label) { return label->node().shown() && label->text() == text; });
  };
  auto& window = Open();
  EXPECT_TRUE(says("Saved"));
  Events::Create(Event("1"));
  stage.Run(0.1);
  EXPECT_TRUE(says("Not saved"));
  window.OnClickSaveConfirm();
  stage.Run(0.5);
  stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  // The failure comes from the web and not within a frame, so it is waited for. The state must
  // remain "Not saved" afterwards.
  EXPECT_TRUE(SmallWeb::Until(stage, [&] { return stage.Has("Toast"); })) << "nobody says why";
  EXPECT_TRUE(says("Not saved"));
}

TEST_F(EventsEditorTest, WhoMayNoLongerEditLeavesTheWindow) {
  Open();
  ASSERT_TRUE(QueltEventsScenariosUiManager::IsOpen());
  UserData::Instance->isAdmin = false;
  // Taking the right away isn't noticed by itself; the window looks again when the permissions are
  // resolved. It has to close then, and refuse to open after that.
  ScenePermissionService::Instance().OnPermissionsResolved();
  EXPECT_FALSE(QueltEventsScenariosUiManager::IsOpen());
  QueltEventsScenariosUiManager::Ensure().Open();
  EXPECT_FALSE(QueltEventsScenariosUiManager::IsOpen());
}

}  // namespace
