/*
 * Edits one event in a draft and sends it to the room's events. New, copied and existing events
 * all pass through BeginOnceAsked, which first asks about unsaved changes; Begin then takes the
 * draft, keeps a written snapshot to compare with, and builds the fields. The controls write
 * straight into the draft, so checking and sending read only from there. Hide empties the form but
 * leaves the draft, which later supplies the group for the next event and lets GiveWay bring a
 * parked form back. Whether the foot of the column is active tells whether the form is open.
 */
#include "app/older/editor/QueltTriggerEventsUiManager.h"

#include "app/interface/focus/QueltField.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/network/UnsavedForm.h"
#include "app/older/editor/OlderEventWords.h"
#include "app/older/editor/QueltEventsScenariosUiManager.h"
#include "app/older/events/LegacyEvents.h"
#include "base/Random.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Events = QueltTriggerEventManager;
using Editing::IEditTarget;

namespace {

// The element that is selected for editing, or none.
std::string Selected() {
  // Outside the editor there may be no presenter, which counts as nothing selected.
  const IEditTarget* target =
      QueltEditPresenter::Instance ? QueltEditPresenter::Instance->Session().Selection() : nullptr;
  const std::string id = target ? target->Id() : "";
  // An element without a name among the event targets counts as unselected, so a draft doesn't
  // begin with a thing that the form can't offer.
  return EventTargets::NameOf(id).empty() ? "" : id;
}

}  // namespace

QueltTriggerEventsUiManager& QueltTriggerEventsUiManager::Ensure() {
  QueltEventsScenariosUiManager& window = QueltEventsScenariosUiManager::Ensure();
  if (!window.IsOpen()) window.Open();
  return *window.studio().details().node().Get<QueltTriggerEventsUiManager>();
}

// Ends in Hide, so the form starts with the empty state and an inactive foot. The single send
// button serves both new and existing events; Begin changes its label.
void QueltTriggerEventsUiManager::Build(Studio& studio) {
  studio_ = studio;
  studio.Dropped.Listen(Action<>(this, [this] { DropOnceAsked().Forget(); }));
  form_ = node().Add<UnsavedForm>([this](UnsavedForm& form) {
    form.isChanged = [this] { return IsChanged(); };
    form.save = [this] { return Save(); };
  });
  errorLabel_ = CreatorUI::Words(studio.detailsFoot(), "", TextRole::BodySmall, ColorRole::Danger);
  errorLabel_->SetWrap(true);
  errorLabel_->node().name = "Error";
  addEventBtn_ = CreatorUI::Button(studio.detailsFoot(), "events.older.create", ButtonVariant::Primary, "check",
                                   {this, &QueltTriggerEventsUiManager::PhotonCreateEvent});
  Factory::FillWidth(*addEventBtn_);
  addEventBtn_->node().name = "Send";
  if (Node* head = studio.detailsFoot().node().parent()->Child("Head")) Factory::Size(*head, -1, HeadHeight);
  Hide();
}

// ---- what it shows

Task<> QueltTriggerEventsUiManager::BeginOnceAsked(QueltEventTrigger event, bool isUpdate) {
  // The event is taken by value because the question may outlast the caller's object. If the
  // answer is to stay, it is dropped and the present draft is untouched.
  if (co_await form_->MayClose()) Begin(std::move(event), isUpdate);
}

void QueltTriggerEventsUiManager::Begin(QueltEventTrigger event, bool isUpdate) {
  // Forgets a parked form before the tab opens; otherwise a later GiveWay(false) would begin again
  // with the old form's mode. The new event is still in the parameter at this point, so the tab
  // change can't disturb it.
  waits_.reset();
  studio_->OpenTab("events");
  draft_ = std::move(event);
  // Must be written before any field can change the draft, since IsChanged compares against it.
  before_ = ::Record::Write(draft_, ::Record::Blocks);
  isUpdate_ = isUpdate;
  errorLabel_->SetText("");
  UI::LocalizedText::Say(addEventBtn_->label.Get(), isUpdate ? "events.older.update" : "events.older.create");
  studio_->detailsFoot().node().SetActive(true);
  Name();
  ShowFields();
}

void QueltTriggerEventsUiManager::Name() {
  studio_->Choose("bolt", QueltLoc::Get(isUpdate_ ? "events.older.edit" : "events.older.new"));
}

// A form parked behind the tasks counts as open, even if it was for a new event: the optional is
// tested for holding a value, not for the value itself.
bool QueltTriggerEventsUiManager::IsOpen() const { return waits_ || studio_->detailsFoot().node().active(); }

bool QueltTriggerEventsUiManager::IsChanged() const {
  // Compares content, not keystrokes: "Door" changed to "Doors" and back again is unchanged. The
  // check for an open form comes first because the draft outlives Hide and may then still differ
  // from its snapshot.
  return IsOpen() && ::Record::Write(draft_, ::Record::Blocks) != before_;
}

// Saves the event. If something is missing, the window says so and stays open.
Task<bool> QueltTriggerEventsUiManager::Save() {
  // The window and the right tab come first, so that a refusal can be seen where its fields are.
  Ensure();
  studio_->OpenTab("events");
  PhotonCreateEvent();
  // PhotonCreateEvent returns nothing, so the form itself gives the result: it is hidden only once
  // the event has been sent, and stays open after a refusal.
  co_return !IsOpen();
}

// Escape has left the event.
Task<> QueltTriggerEventsUiManager::DropOnceAsked() {
  if (co_await form_->MayClose())
    Hide();
  else if (IsOpen())
    Name();
}

// Leaves both the draft and waits_ as they are; GiveWay depends on this when it parks the form.
// The empty state speaks of tasks or events according to the open tab, so the tab must have
// changed before this is called.
void QueltTriggerEventsUiManager::Hide() {
  isUpdate_ = false;
  CreatorUI::Clear(node());
  const bool tasks = studio_->tab() == "tasks";
  CreatorUI::EmptyState(node(), tasks ? "checklist" : "bolt",
                        tasks ? "events.older.tasks.choose" : "events.older.form.none",
                        tasks ? "events.older.tasks.hint" : "events.older.form.hint", 460);
  studio_->detailsFoot().node().SetActive(false);
}

void QueltTriggerEventsUiManager::GiveWay(bool toTasks) {
  if (!toTasks) {
    // Takes the parked mode and clears it in one step. Holding false means that a new event was
    // waiting; holding nothing means that no form was, and only the empty state is shown.
    const std::optional<bool> wasUpdate = std::exchange(waits_, {});
    if (!wasUpdate) return Hide();
    // Begin would take the half-edited draft as its new starting point. Putting the old snapshot
    // back afterwards keeps the changes unsaved: if "Door" had become "Gate" before the tasks were
    // shown, IsChanged still compares with "Door".
    const std::string before = before_;
    Begin(QueltEventTrigger(draft_), *wasUpdate);
    before_ = before;
    return;
  }
  // Has to precede Hide, which resets isUpdate_ and deactivates the foot. A second call finds the
  // foot inactive and so keeps what is already parked.
  if (studio_->detailsFoot().node().active()) waits_ = isUpdate_;
  Hide();
  studio_->ChooseNothing();
}

// The group stays the one that was chosen last.
void QueltTriggerEventsUiManager::ShowEventsUI() {
  QueltEventTrigger fresh;
  fresh.groupName = draft_.groupName;
  fresh.trigger = NameOf(QueltTriggersType::ClickObject);
  fresh.mainObject = Selected();
  BeginOnceAsked(std::move(fresh), false).Forget();
}

// Without its element there is nothing to copy it for. The room passes over events that are alike: the name differs.
void QueltTriggerEventsUiManager::CloneParams(const QueltEventTrigger& source) {
  // Filled field by field, so the source's id and started state don't come along and the copy is
  // sent as a new event. With "Door" as source, the name becomes something like "Door482913".
  QueltEventTrigger copy;
  copy.eventName = source.eventName + std::to_string(Random::Shared().Whole(100000, 9999998));
  copy.description = source.description;
  copy.groupName = draft_.groupName;
  copy.trigger = source.trigger;
  // Keeps the source's thing while it still has a name, or else takes the selected one. If neither
  // is there it stays empty, and CheckFields asks for a thing before sending.
  copy.mainObject = EventTargets::NameOf(source.mainObject).empty() ? Selected() : source.mainObject;
  copy.targetObjects = source.targetObjects;
  BeginOnceAsked(std::move(copy), false).Forget();
}

void QueltTriggerEventsUiManager::Edit(const QueltEventTrigger& event) {
  // Selecting the thing is only an extra: the form opens as well when the thing can't be found or
  // nobody is editing.
  QueltEditTarget* thing = QueltEditTarget::Find(event.mainObject);
  if (thing && QueltEditPresenter::IsEditing())
    QueltEditPresenter::Instance->Session().Select(thing, Clock::RealTime());
  BeginOnceAsked(event, true).Forget();
}

// Rebuilds every control from the draft. The callbacks use draft_ when they are called, so they
// always write into the draft of that moment.
void QueltTriggerEventsUiManager::ShowFields() {
  Node& page = node();
  CreatorUI::Clear(page);
  constexpr float Caption = 110;
  // The member pointer lets one helper serve both text fields. The draft keeps its stored text,
  // which may differ from the shown default name, until the field reports a change.
  const auto field = [&](const char* key, std::string QueltEventTrigger::* text) -> TextField& {
    TextField& typed =
        CreatorUI::Field(CreatorUI::LabelledRow(page, key, Caption), "", UI::QueltDefaultNames::Show(draft_.*text), {});
    typed.changed.Listen(this, [this, text](const std::string& now) { draft_.*text = now; });
    return typed;
  };
  name_ = field("events.older.name", &QueltEventTrigger::eventName);
  description_ = field("events.older.description", &QueltEventTrigger::description);
  groups_ = CreatorUI::LabelledRow(page, "events.older.group", Caption).node();
  ShowGroups();
  CreatorPick::Options things;
  for (const EventTargets::Choice& one : EventTargets::All()) things.push_back({.id = one.id, .words = one.words});
  Box& thing = CreatorUI::LabelledRow(page, "events.older.thing", Caption);
  thing.node().name = "Thing";
  QueltEventListUI::Pick(thing, std::move(things), draft_.mainObject,
                         {this, [this](const std::string& id) { draft_.mainObject = id; }});
  const auto triggers = NamesOf<QueltTriggersType>();
  std::vector<std::string> words;
  for (const std::string_view name : triggers) words.push_back(OlderEventWords::Trigger(name));
  // The enum value is used as a row and the row as an index into the names, so the values must
  // count up from 0 in the order of NamesOf. An unknown trigger gives -1: its raw name is shown
  // and kept in the draft, but CheckFields won't send it.
  const auto now = draft_.queltTrigger();
  DropDown& when = CreatorUI::Dropdown(
      CreatorUI::LabelledRow(page, "events.older.when", Caption), words, now ? static_cast<int>(*now) : -1,
      {this, [this, triggers](int chosen) { draft_.trigger = triggers[static_cast<size_t>(chosen)]; }});
  if (!now) when.ShowNone(draft_.trigger);
  CreatorUI::SwitchRow(page, "events.older.hide", "events.older.hide.hint", draft_.hideOnStart,
                       {this, [this](bool on) { draft_.hideOnStart = on; }});
  CreatorUI::Overline(page, "events.older.steps");
  steps_ = CreatorUI::Column(page, "Steps", 8).node();
  ShowSteps();
  Box& buttons = CreatorUI::Row(page, "Add", 8, 40);
  const auto button = [&](const char* key, void (QueltTriggerEventsUiManager::*press)()) {
    Factory::FillWidth(
        CreatorUI::Button(buttons, key, ButtonVariant::Secondary, "add", {this, press}, ControlSize::Small));
  };
  button("events.older.addEffect", &QueltTriggerEventsUiManager::AddEventUi);
  button("events.older.addCondition", &QueltTriggerEventsUiManager::AddConditionUi);
}

// ---- groups: they are there as long as an event names them

void QueltTriggerEventsUiManager::ShowGroups() {
  if (Node* old = groups_->Child("Choice")) {  // it may be the one that is asking
    // Renamed because the old list may remain for a while after Destroy; the next lookup of
    // "Choice" must find the new one.
    old->name = "Old";
    old->SetActive(false);
    Destroy(*old);
  }
  std::vector<std::string> names = Events::GetAllGroups();
  // Puts the ungrouped row first exactly once, whether or not an event uses it. The draft's own
  // group is added if no event names it yet, so the search for the chosen row always succeeds.
  // With groups A and B, the rows are ungrouped 0, A 1, B 2 and "new group" 3, which equals
  // names.size().
  std::erase(names, QueltEventTrigger::Ungrouped);
  names.insert(names.begin(), QueltEventTrigger::Ungrouped);
  if (std::ranges::find(names, draft_.Group()) == names.end()) names.push_back(draft_.Group());
  std::vector<std::string> words;
  for (const std::string& name : names) words.push_back(OlderEventWords::Group(name));
  words.push_back(QueltLoc::Get("events.older.newGroup"));
  const auto chosen = static_cast<int>(std::ranges::find(names, draft_.Group()) - names.begin());
  DropDown& list = CreatorUI::Dropdown(*groups_, words, chosen, {this, [this, names](int row) {
                                                                   if (static_cast<size_t>(row) == names.size())
                                                                     return AskForGroup();
                                                                   draft_.groupName = names[static_cast<size_t>(row)];
                                                                 }});
  list.node().name = "Choice";
}

void QueltTriggerEventsUiManager::AskForGroup() {
  ShowGroups();  // the old one stays chosen, unless there will be a new one
  UI::QueltPrompt::Ask(QueltLoc::Get("events.older.newGroup.title"), "",
                       {{.labelKey = "events.older.group", .limit = 60}}, "common.ok", {},
                       {this, [this](const std::vector<std::string>& typed) {
                          if (Text::IsBlank(typed.front())) return;
                          draft_.groupName = Text::Trim(typed.front());
                          ShowGroups();
                        }});
}

// ---- steps

void QueltTriggerEventsUiManager::AddStep(bool isEvent) {
  // Each card is built for an index into the draft's steps, so a changed number of steps calls for
  // building them all again.
  draft_.targetObjects.push_back({.isEvent = isEvent});
  ShowSteps();
}

void QueltTriggerEventsUiManager::ShowSteps() {
  CreatorUI::Clear(*steps_);
  for (size_t i = 0; i < draft_.targetObjects.size(); ++i) QueltEventListUI::Build(*steps_, *this, i);
}

// Shows which field of which step the message is about. The first step has number 1; 0 marks none.
void QueltTriggerEventsUiManager::MarkStep(size_t number, std::string_view problem) {
  for (const char* mark : {"Wrong", "Why"}) {
    while (Node* old = steps_->Find(mark)) DestroyNow(*old);
  }
  Node* card = steps_->Child("Step_" + std::to_string(number));
  if (!card) return;
  const bool isKind = problem == "events.older.error.event" || problem == "events.older.error.condition";
  Node* field = card->Child(isKind                                      ? "Kind"
                            : problem == "events.older.error.value"     ? "Value"
                            : problem == "events.older.error.animation" ? "Animation"
                                                                        : "Target");
  Label& why = CreatorUI::Label(*card, problem, TextRole::BodySmall, ColorRole::Danger).SetWrap(true);
  why.node().name = "Why";
  // The message goes right below the whole row, so its place is taken before field is moved on to
  // the control inside that row, which gets the outline. Without a matching row, the whole card is
  // outlined.
  if (field) why.node().SetIndex(field->index() + 1);
  if (field && field->name != "Kind") field = field->children().back();  // its name stands before it
  Image& edge = Factory::Outline(field ? *field : *card, "Wrong", ColorRole::Danger, 10);
  CreatorUI::Loose(edge);
  Factory::Stretch(edge.box());
  UI::QueltTabKey::ScrollIntoView(card->Get<Box>(), 8);
}

// ---- sending

void QueltTriggerEventsUiManager::SetError(std::string_view key) {
  errorLabel_->SetText(QueltLoc::Get(key));
  errorLabel_->node().SetActive(true);
  errorAt_ = Clock::RealTime();
}

void QueltTriggerEventsUiManager::OnFrame() {
  // The message goes on the first frame at least ErrorSeconds after it was set: one from 10.0 is
  // cleared at 13.0 or later. A newer error restarts the time.
  if (errorAt_ < 0 || Clock::RealTime() - errorAt_ < ErrorSeconds) return;
  errorAt_ = -1;
  errorLabel_->SetText("");
}

std::string QueltTriggerEventsUiManager::Problem(const DoubleTarget& step) const {
  const EventTargets::Extra extra = EventTargets::ExtraOf(step.isEvent, step.kind);
  // Effects need a whole number of at least 0. Unreadable text becomes -1 and fails with the
  // negatives, while "0" passes. Conditions are checked further down and may be negative, so "-5"
  // is fine there.
  if (step.isEvent && extra == EventTargets::Extra::Value &&
      Numbers::ParseInt(step.AdditionalTargetName).value_or(-1) < 0)
    return "events.older.error.value";
  if (step.kind.empty()) return step.isEvent ? "events.older.error.event" : "events.older.error.condition";
  if (step.target.empty()) {
    const bool none = EventTargets::List(step.isEvent, step.kind).empty();
    return none ? "events.older.error.noTargets" : "events.older.error.target";
  }
  if (EventTargets::NameOf(step.target).empty()) return "events.older.error.gone";
  if (extra == EventTargets::Extra::Value && !Numbers::ParseInt(step.AdditionalTargetName))
    return "events.older.error.value";
  // A parent is optional: an empty one passes, but one that was chosen and no longer has a name
  // doesn't.
  if (extra == EventTargets::Extra::Parent && !step.AdditionalTarget.empty() &&
      EventTargets::NameOf(step.AdditionalTarget).empty())
    return "events.older.error.gone";
  if (extra == EventTargets::Extra::Animation && step.AdditionalTargetName.empty())
    return "events.older.error.animation";
  return {};
}

bool QueltTriggerEventsUiManager::CheckFields() {
  std::string problem;
  // Only the first problem is reported, in the order of the form. Both description limits are
  // allowed themselves: 3 and 40 characters pass, 2 and 41 don't.
  if (Text::Length(draft_.eventName) < ShortestName) {
    problem = "events.older.error.name";
  } else if (Text::Length(draft_.description) < ShortestDescription) {
    problem = "events.older.error.noDescription";
  } else if (Text::Length(draft_.description) > LongestDescription) {
    problem = "events.older.error.longDescription";
  } else if (!draft_.queltTrigger()) {
    problem = "events.older.error.trigger";
  } else if (draft_.mainObject.empty()) {
    problem = "events.older.error.thing";
  } else if (draft_.targetObjects.empty()) {
    problem = "events.older.error.noSteps";
  }
  // The count goes up even after the step that fails, so it ends as that step's number from 1: a
  // fault at index 2 leaves 3. A problem found before the loop leaves 0, for which MarkStep just
  // clears the old marks.
  size_t checked = 0;
  for (; problem.empty() && checked < draft_.targetObjects.size(); ++checked)
    problem = Problem(draft_.targetObjects[checked]);
  if (problem.empty()) return true;
  // Before MarkStep, since rebuilding the cards would wipe its marks.
  if (problem == "events.older.error.gone") ShowSteps();  // with what there is now
  MarkStep(checked, problem);
  if (problem == "events.older.error.name") UI::QueltField::Refuse(*name_);
  if (problem.ends_with("Description")) UI::QueltField::Refuse(*description_);
  SetError(problem);
  errorLabel_->node().SetActive(!steps_->Find("Why"));  // once is enough
  return false;
}

void QueltTriggerEventsUiManager::PhotonCreateEvent() {
  if (!LegacyEvents::Ready()) return SetError("events.older.error.notReady");
  if (!CheckFields()) return;
  // The mode has to be read before Hide resets it. Both refusals above return with the form open
  // and the draft as it was.
  if (isUpdate_)
    Events::Update(draft_);
  else
    Events::Create(draft_);
  Hide();
  studio_->ChooseNothing();
}

}  // namespace Quelt::Creator
