/*
 * Runs the window for the older events, with one tab for the events and one for an ordered list of
 * timed tasks made from them. The window is built at first use and kept in a slot for the run,
 * until the room is left or the language changes while it is closed. Its buttons hand their work
 * to QueltTriggerEventManager, QueltEventsScenarios and LegacyEvents, whose signals then bring
 * counts, task rows and the saved state up to date. Opening and saving ask for edit rights, and
 * losing them closes the window.
 */
#include "app/older/editor/QueltEventsScenariosUiManager.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/panels/RowTools.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/BarWord.h"
#include "app/making/panels/CreatorPick.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/older/editor/EventsListView.h"
#include "app/older/editor/QueltTriggerEventsUiManager.h"
#include "app/older/events/LegacyEvents.h"
#include "app/older/events/QueltEventsInfoMenu.h"
#include "app/older/events/QueltEventsScenarios.h"
#include "app/room/PlayerNotificationManager.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Events = QueltTriggerEventManager;
using QUELT::Notifications::PlayerNotificationManager;
using UI::QueltPopup, UI::QueltToasts, UI::ToastKind;

namespace {

constexpr float RoomForWords = 700;  // width of the strip

PerRun<Own<QueltEventsScenariosUiManager>> window;

// Tells when the strip above the list becomes wider or narrower.
class StripWidth final : public Component, public SizeHandler {
 public:
  Action<> changed;
  void OnResized() override { changed(); }
};

// While the form beside the list is open, its own button is the next step.
class MainUnlessFormOpen final : public Component {
 public:
  Ref<Box> formButtons;
  void OnLateFrame() override {
    const ButtonVariant wanted = formButtons->node().active() ? ButtonVariant::Secondary : ButtonVariant::Primary;
    // This runs each frame, so the variant is set only when it differs.
    if (auto& button = *node().Get<QueltButton>(); button.variant != wanted) button.SetVariant(wanted);
  }
};

bool MayEdit() { return ScenePermissionService::Instance().CanEditScenarios(); }

// Without a notification manager the warning is dropped silently.
void Warn(std::string_view key) {
  if (PlayerNotificationManager* notices = PlayerNotificationManager::Instance.Get())
    notices->ShowLocal(QueltLoc::Get(key), PlayerNotificationManager::Severity::Warn);
}

}  // namespace

// ---- who may use it, and where

void QueltEventsScenariosUiManager::Boot() {
  // While a lost connection is being restored the window stays, and with it what is open in it.
  // Only a real departure from the room drops it.
  QueltCreatorNet::InRoomChanged->Listen(Action<bool>([](bool in) {
    if (!in && !QueltCreatorNet::Reconnecting.Get()) *window = nullptr;
  }));
  QueltLoc::Changed().Listen(Action<>([] {
    if (!IsOpen()) *window = nullptr;  // its next opening speaks the new language
  }));
}

bool QueltEventsScenariosUiManager::IsOffered() { return LegacyEvents::Enabled() && MayEdit(); }
bool QueltEventsScenariosUiManager::IsOpen() { return *window && (*window)->studio_->IsShown(); }

void QueltEventsScenariosUiManager::Toggle() { IsOpen() ? (*window)->Close() : Ensure().Open(); }

QueltEventsScenariosUiManager& QueltEventsScenariosUiManager::Ensure() {
  // The slot is filled before Build runs, so that code reached from Build finds this window
  // instead of making a second one.
  if (!*window) {
    *window = Make<QueltEventsScenariosUiManager>();
    (*window)->Build();
  }
  return **window;
}

void QueltEventsScenariosUiManager::Open() {
  if (!MayEdit()) return Warn("events.older.mayNot");
  // Everything is brought up to date before the window shows, so no old counts, tasks or rights
  // appear for a moment.
  RefreshGlobalButtonsPermissions();
  ShowCounts();
  RefreshEventsList();
  ShowSaved();
  studio_->Show(true);
}

void QueltEventsScenariosUiManager::Close() {
  // The window closes without waiting for the save, which goes on by itself. Someone who has lost
  // the right to edit saves nothing here.
  if (studio_->IsShown() && MayEdit() && LegacyEvents::Unsaved()) Save().Forget();
  studio_->Show(false);
}

void QueltEventsScenariosUiManager::RefreshGlobalButtonsPermissions() {
  const bool may = MayEdit();
  // These are switched even while the window is closed; the warning and the closing below concern
  // an open one alone.
  for (const Ref<QueltButton>& button : {launchAllGroupsBtn_, stopAllGroupsBtn_, startEventsBtn_, addTaskBtn_})
    button->SetInteractable(may);
  ShowSaved();
  list_->Refresh();
  if (may || !studio_->IsShown()) return;
  // Close asks for the rights again and finds them gone, so this way out doesn't save.
  Warn("events.older.revoked");
  Close();
}

// ---- the window

void QueltEventsScenariosUiManager::Build() {
  studio_ = Studio::Make("QueltOlderEvents", {.list = false, .strip = true, .detailsWidth = 440});
  studio_->Closing.Listen(this, &QueltEventsScenariosUiManager::Close);
  studio_->SetName(QueltLoc::Get("events.older.title"));
  list_ = EventsListView::Build(studio_->stage());
  Box& nothing = CreatorUI::EmptyState(studio_->stage(), "bolt", "events.older.none", "events.older.none.line");
  Factory::Stretch(nothing);
  nothing_ = nothing.node();
  tasks_ = studio_->Page(720, "Tasks");
  studio_->details().node().Add<QueltTriggerEventsUiManager>([this](auto& form) { form.Build(*studio_); });
  BuildStrip();
  // ShowTab uses the form in the details, the strip and its info button. All of them have to exist
  // before a tab can be opened.
  studio_->AddTab("events", "bolt", "events.older.tab.events", {this, [this] { ShowTab("Events"); }});
  studio_->AddTab("tasks", "checklist", "events.older.tab.tasks", {this, [this] { ShowTab("Tasks"); }});
  studio_->OpenTab("events");
  studio_->Let(Studio::Add, Action<>([] { QueltTriggerEventsUiManager::Ensure().ShowEventsUI(); }));

  // The tasks show names and descriptions of events, so a changed event concerns their rows as
  // well as the counts.
  Events::Changed->Listen(this, [this](const std::string&) {
    ShowCounts();
    RefreshEventsList();
  });
  Events::Refilled->Listen(this, &QueltEventsScenariosUiManager::ShowCounts);
  QueltEventsScenarios::Changed->Listen(this, &QueltEventsScenariosUiManager::RefreshEventsList);
  LegacyEvents::Changed->Listen(this, &QueltEventsScenariosUiManager::ShowSaved);
  ScenePermissionService::Instance().OnPermissionsResolved.Listen(
      this, &QueltEventsScenariosUiManager::RefreshGlobalButtonsPermissions);
}

void QueltEventsScenariosUiManager::ShowTab(const char* page) {
  studio_->ShowPage(page);
  const bool tasks = studio_->tab() == "tasks";
  // Pieces are told apart by the names of their nodes, so a piece renamed or added in BuildStrip
  // has to be considered here. One with none of these names belongs to the events: on the tab of
  // tasks, "PlayAll" compares true with false and is hidden.
  for (Node* piece : studio_->strip().node().children()) {
    const bool ofTasks = piece->name == "StartTasks" || piece->name == "ShowInfo" || piece->name == "AddTask";
    const bool ofBoth =
        piece->name == "Save" || piece->name == "Spring" || piece->name == "Line" || piece->name == "Time";
    // Pieces of both tabs are left alone. Switching Save on here would override ShowSaved, which
    // decides when it is seen.
    if (!ofBoth) piece->SetActive(tasks == ofTasks);
  }
  // The loop has just shown this button along with the tab, but it also needs running tasks, so
  // this line must come after it.
  showInfoBtn_->node().SetActive(tasks && QueltEventsScenarios::started());
  studio_->details().node().Get<QueltTriggerEventsUiManager>()->GiveWay(tasks);
  ShowCounts();
}

// Beside the form there is little room: each tab shows its own pieces alone, the field for the time says itself what it
// is for, and in small windows the number of events and the words of the button go.
void QueltEventsScenariosUiManager::BuildStrip() {
  Box& bar = studio_->strip();
  Node& strip = bar;
  totalEventsCountText_ = CreatorUI::Words(strip, "", TextRole::BodyStrong, ColorRole::TextSecondary);
  totalEventsCountText_->SetWrap(false);
  tasksSearchField_ =
      CreatorUI::SearchBox(strip, {this, [this](const std::string& typed) { list_->FilterTasksList(typed); }});
  Factory::Size(CreatorUI::SearchRow(*tasksSearchField_), 166, 38, 0);
  strip.Get<RowLayout>()->SetSpacing(10);
  // The list is fetched at the click, so events added after the strip was built are included.
  launchAllGroupsBtn_ = CreatorUI::IconButton(strip, "PlayAll", "play_arrow", "events.older.playEverything.tip",
                                              Action<>([] { Run(Events::queltEventsList(), true); }));
  stopAllGroupsBtn_ = CreatorUI::IconButton(strip, "StopAll", "stop", "events.older.stopEverything.tip",
                                            Action<>([] { Run(Events::queltEventsList(), false); }));
  if (DeviceManager::IsMobile()) {
    RowTools::InMenu(strip, {launchAllGroupsBtn_.Get(), stopAllGroupsBtn_.Get()});
  } else {
    UI::BarWord::AddToTop(*launchAllGroupsBtn_, "events.older.playAll");
    UI::BarWord::AddToTop(*stopAllGroupsBtn_, "events.older.stopAll");
  }
  // One button starts and stops. What it does is decided at the click, while RefreshEventsList
  // keeps its words and picture in step.
  const Action<> run(this, [this] { QueltEventsScenarios::started() ? OnClickStopEvents() : OnClickStartEvents(); });
  startEventsBtn_ = CreatorUI::Button(strip, "events.older.startTasks", ButtonVariant::Secondary, "play_arrow", run);
  // ShowTab looks for this very name.
  startEventsBtn_->node().name = "StartTasks";
  showInfoBtn_ =
      CreatorUI::IconButton(strip, "ShowInfo", "visibility", "events.older.info.tip",
                            Action<>([] { QueltEventsInfoMenu::showInfoMenu(!QueltEventsInfoMenu::Shown()); }));
  CreatorUI::Spring(strip);
  timeField_ = CreatorUI::Field(strip, "events.older.time", "", {}, 164);
  timeField_->SetContent(TextField::Content::Integer);
  CreatorUI::FieldBoxOf(*timeField_).name = "Time";
  timeField_->changed.Listen(this, [](const std::string&) {  // the notice may cover the button that comes next
    QueltToasts::Dismiss(QueltLoc::Get("events.older.time.missing"));
  });
  const Action<> save(this, &QueltEventsScenariosUiManager::OnClickSaveConfirm);
  saveBtn_ = CreatorUI::IconButton(strip, "Save", "save", "common.save", save);
  QueltButton& task = CreatorUI::Button(strip, "events.older.addTask", ButtonVariant::Primary, "add",
                                        {this, &QueltEventsScenariosUiManager::OfferTasks});
  task.node().name = "AddTask";
  addTaskBtn_ = task;
  QueltButton& add = CreatorUI::Button(strip, "events.older.new", ButtonVariant::Primary, "add",
                                       Action<>([] { QueltTriggerEventsUiManager::Ensure().ShowEventsUI(); }));
  add.node().Add<MainUnlessFormOpen>().formButtons = studio_->detailsFoot();
  strip.Add<StripWidth>([&](StripWidth& width) {
    // The references to bar and add hold because both are part of the strip that carries this
    // component.
    width.changed = {this, [this, &bar, &add] {
                       // At a width of 700 the button has its words, at 699 it doesn't. The count
                       // is checked afterwards, as the words take room from it.
                       add.label->node().SetActive(bar.width() >= RoomForWords);
                       ShowCounts();
                     }};
  });
}

void QueltEventsScenariosUiManager::ShowCounts() {
  const int count = static_cast<int>(Events::queltEventsList().size());
  const bool tasks = studio_->tab() == "tasks";
  // This is for a scene without events; a search that finds nothing doesn't bring it up.
  nothing_->SetActive(count == 0 && !tasks);
  Node& shown = totalEventsCountText_->node();
  totalEventsCountText_->SetText(QueltLoc::Plural("events.older.count", count, {count}));
  // The text is shown first so that the row is measured with it, and hidden again if that is too
  // much: pieces that want 640 in a strip of 600 lose the count.
  shown.SetActive(!tasks);
  Box& strip = studio_->strip();
  if (!tasks) shown.SetActive(strip.node().Get<RowLayout>()->Wants(0).preferred <= strip.width());
}

// ---- events

std::optional<int> QueltEventsScenariosUiManager::CheckTimeField() {
  // Zero is allowed and is shown as no limit in the list of tasks. Empty text, other text that
  // isn't a number and negative numbers end in the warning below.
  const std::optional<int32_t> seconds = Numbers::ParseInt(timeField_->text());
  if (seconds && *seconds >= 0) return seconds;
  if (auto* field = CreatorUI::FieldBoxOf(*timeField_).Get<UI::QueltField>()) {
    field->ShowError("");
    field->Focus();
  }
  QueltToasts::ShowKey("events.older.time.missing", ToastKind::Warning);
  return {};
}

void QueltEventsScenariosUiManager::Run(const Events::List& events, bool start) {
  std::vector<std::string> ids;
  for (const auto& event : events) {
    // Events already in the wanted state are left out. Starting also skips those that are in the
    // list of tasks, but stopping doesn't: with a running, b idle and c idle but listed as a task,
    // a start concerns b alone.
    if (event->isStarted != start && !(start && QueltEventsScenarios::ItemExistsById(event->id)))
      ids.push_back(event->id);
  }
  if (ids.empty()) return;
  // The ids were gathered beforehand, so the list isn't being read while events start or stop.
  start ? Events::Start(ids) : Events::Stop(ids);
}

// ---- tasks

// The time comes first: without it, the field for it is marked.
void QueltEventsScenariosUiManager::OfferTasks() {
  if (Events::queltEventsList().empty()) return QueltToasts::ShowKey("events.older.noEvents", ToastKind::Info);
  const std::optional<int> seconds = CheckTimeField();
  if (!seconds) return;
  CreatorPick::Options events;
  for (const auto& event : Events::queltEventsList())
    events.push_back({.id = event->id, .words = event->ShownName(), .here = true, .note = event->ShownDescription()});
  CreatorPick::Show(addTaskBtn_->node().Need<Box>(), std::move(events), "",
                    {this, [time = *seconds](const std::string& id) {
                       // The time is the one that stood in the field when the choice opened. The
                       // event is looked up again because it may have been deleted since.
                       if (Events::Find(id)) QueltEventsScenarios::Add(id, time);
                     }});
}

void QueltEventsScenariosUiManager::OnClickStartEvents() {
  if (QueltEventsScenarios::queltOrderedEventsList().empty())
    return QueltToasts::ShowKey("events.older.noTasks", ToastKind::Info);
  QueltEventsScenarios::StartEvents();
}

void QueltEventsScenariosUiManager::OnClickStopEvents() { QueltEventsScenarios::StopEvents(); }

// Only another list is built anew: while the clock runs, nothing moves.
void QueltEventsScenariosUiManager::RefreshEventsList() {
  const bool runs = QueltEventsScenarios::started();
  UI::LocalizedText::Say(startEventsBtn_->label.Get(), runs ? "events.older.stopTasks" : "events.older.startTasks");
  startEventsBtn_->ShowPicture(runs ? "stop" : "play_arrow");
  showInfoBtn_->node().SetActive(runs && studio_->tab() == "tasks");
  const std::vector<QueltEventTriggerTimed> tasks = QueltEventsScenarios::queltOrderedEventsList();
  // A fingerprint of what the rows show, in their order. A task t1 of 30 seconds for an event
  // "Door" described as "Opens" adds "t1|30|DoorOpens". The language is part of it because the
  // rows hold translated words.
  std::string said = std::string(QueltLoc::Language()) + "\n";
  for (const QueltEventTriggerTimed& task : tasks) {
    const auto event = Events::Find(task.event);
    said +=
        task.id + "|" + std::to_string(task.time) + "|" + (event ? event->eventName + event->description : "") + "\n";
  }
  // The button and the info above are set before this return, since starting or stopping changes
  // them while the tasks stay the same.
  if (std::exchange(shownTasks_, said) == said) return;
  CreatorUI::Clear(*tasks_);
  if (tasks.empty()) CreatorUI::Hint(*tasks_, "events.older.tasks.none");
  for (size_t i = 0; i < tasks.size(); ++i)
    AddTaskRow(*tasks_, tasks[i], static_cast<int>(i) + 1, i + 1 == tasks.size());
}

void QueltEventsScenariosUiManager::AddTaskRow(Node& page, const QueltEventTriggerTimed& task, int number, bool last) {
  // The event may have been deleted. Its task still gets a row, with words that say so, and can be
  // taken off the list there.
  const auto event = Events::Find(task.event);
  Box& card = ListRow(page, "Task_" + task.id, TasksListElement::Height);
  Factory::Size(CreatorUI::Words(card, std::to_string(number), TextRole::BodyStrong, ColorRole::TextSecondary), 26, 22);
  Box& lines = CreatorUI::Column(card, "Lines", 1);
  Factory::Size(lines, -1, -1, 1).SetMinWidth(0);
  const auto line = [&](std::string_view words, TextRole role, ColorRole colour) {
    // With tags off, markup in an event's name appears as plain text; a long name is cut with an
    // ellipsis instead of wrapping, as the card has a fixed height.
    CreatorUI::Words(lines, words, role, colour).SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  };
  line(event ? event->ShownName() : QueltLoc::Get("events.older.gone"), TextRole::BodyStrong, ColorRole::TextPrimary);
  line(event ? event->ShownDescription() : "", TextRole::Caption, ColorRole::TextSecondary);
  CreatorUI::Words(
      card, task.time > 0 ? QueltLoc::Get("events.older.seconds", {task.time}) : QueltLoc::Get("events.older.noLimit"),
      TextRole::BodySmall, ColorRole::TextSecondary)
      .SetWrap(false);
  // The buttons copy the id because task refers to a list that is gone once RefreshEventsList
  // returns.
  CreatorUI::IconButton(card, "Up", "keyboard_arrow_up", "events.older.up.tip",
                        Action<>([id = task.id] { QueltEventsScenarios::ChangeOrder(id, true); }))
      .SetInteractable(number > 1);
  CreatorUI::IconButton(card, "Down", "keyboard_arrow_down", "events.older.down.tip",
                        Action<>([id = task.id] { QueltEventsScenarios::ChangeOrder(id, false); }))
      .SetInteractable(!last);
  CreatorUI::IconButton(card, "Unlist", "close", "events.older.unlist.tip",
                        Action<>([id = task.id] { AskToUnlist(id).Forget(); }));
}

// The id is taken by value: the coroutine goes on after the click's callback has returned, and the
// row may be rebuilt before the answer comes.
Task<> QueltEventsScenariosUiManager::AskToUnlist(std::string task) {
  const std::string title = QueltLoc::Get("events.older.unlist.title"),
                    text = QueltLoc::Get("events.older.unlist.text"), yes = QueltLoc::Get("events.older.unlist.yes"),
                    no = QueltLoc::Get("common.cancel");
  if (co_await QueltPopup::Ask({.title = title, .message = text, .confirm = yes, .cancel = no}) == UI::Answer::Yes)
    QueltEventsScenarios::Remove(task);
}

// ---- saving

void QueltEventsScenariosUiManager::ShowSaved() {
  // Save is seen only when there is something to save, the user may do so and no save is running.
  saveBtn_->node().SetActive(MayEdit() && !saving_ && LegacyEvents::Unsaved());
  // A running save is shown ahead of the unsaved state, which may still hold until it finishes.
  if (saving_) return studio_->SetSaved(Studio::Saving);
  if (LegacyEvents::Unsaved())
    studio_->SetSaved(Studio::NotSaved, {this, &QueltEventsScenariosUiManager::OnClickSaveConfirm});
  else
    studio_->SetSaved(Studio::Saved);
}

Task<> QueltEventsScenariosUiManager::AskToSave() {
  if (!MayEdit()) co_return Warn("events.older.mayNotSave");
  const std::string title = QueltLoc::Get("events.older.save.title"), text = QueltLoc::Get("events.older.save.text"),
                    yes = QueltLoc::Get("common.save"), no = QueltLoc::Get("common.cancel");
  const UI::Answer answer = co_await QueltPopup::Ask({.title = title, .message = text, .confirm = yes, .cancel = no});
  // The window can be dropped while the question is open, for instance when the room is left, so
  // Save is called only if it is still there.
  if (answer == UI::Answer::Yes && !Ended()) co_await Save();
}

Task<> QueltEventsScenariosUiManager::Save() {
  // A second call while a save is running returns at once, for example when the window is closed
  // right after a click on Save.
  if (std::exchange(saving_, true)) co_return;
  ShowSaved();
  const std::string problem = co_await LegacyEvents::Save();
  // Has to be reset before ShowSaved below, which would otherwise go on showing a running save.
  saving_ = false;
  // An empty text means success; any other is the message for the user. It is shown even if the
  // window has gone in the meantime, whereas ShowSaved needs the window's controls.
  if (!problem.empty()) QueltToasts::Error(problem);
  if (!Ended()) ShowSaved();
}

}  // namespace Quelt::Creator
