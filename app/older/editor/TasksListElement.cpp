/*
 * Draws the rows of the event list: one kind for an event, one for the header of a group. Build
 * makes the controls once, and SetData or Setup fills them, so a row can be used again for another
 * event or group. A row keeps only an id or a group name and looks up the events anew when
 * pressed, as they may have changed or gone since it was filled. Editing, copying and listing as a
 * task go on through the two window managers.
 */
#include "app/older/editor/TasksListElement.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/questions/DeleteQuestion.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/BarWord.h"
#include "app/older/editor/OlderEventWords.h"
#include "app/older/editor/QueltEventsScenariosUiManager.h"
#include "app/older/editor/QueltTriggerEventsUiManager.h"
#include "app/older/events/QueltEventsScenarios.h"
#include "app/older/events/QueltTriggerEventManager.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Events = QueltTriggerEventManager;
using Item = QueltContextMenu::Item;
using UI::QueltToasts, UI::ToastKind;

namespace {

// A negative width lets the label fill its row; any other fixes it, so that it can't be squeezed.
// Tags are off, so markup typed into a name shows as plain text.
Label& OneLine(Label& label, float width = -1) {
  label.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Middle);
  if (width < 0)
    Factory::FillWidth(label);
  else
    Factory::Size(label, width, 22, 0).SetMinWidth(width);
  return label;
}

// Phones have no room for words.
void AddWord(QueltButton& button, std::string_view key) {
  if (!UI::QueltPhoneSize::IsPhone()) UI::BarWord::AddToTop(button, key);
}

void Say(const Ref<Label>& label, std::string_view words) {
  // Skips equal text, so filling a row again with the same event doesn't touch its labels.
  if (label->text() != words) label->SetText(words);
}

}  // namespace

// ---- one event

TasksListElement& TasksListElement::Build(Node& parent) {
  Box& card = ListRow(parent, "Event");
  return card.node().Add<TasksListElement>([&](TasksListElement& row) {
    row.number_ = OneLine(CreatorUI::Words(card, "", TextRole::BodyStrong, ColorRole::TextSecondary), 34);
    Box& lines = CreatorUI::Column(card, "Lines", 1);
    // The names take the remaining width and may shrink to nothing, so a long one ends in an
    // ellipsis instead of pushing the buttons out.
    Factory::Size(lines, -1, -1, 1).SetMinWidth(0);
    row.taskName_ = OneLine(CreatorUI::Words(lines, "", TextRole::BodyStrong));
    row.description_ = OneLine(CreatorUI::Words(lines, "", TextRole::Caption, ColorRole::TextSecondary));
    Box& does = CreatorUI::Column(card, "Does", 1);
    Factory::Size(does, 230, -1, 0).SetMinWidth(230);  // one column in all rows
    row.does_ = does.node();
    row.trigger_ = OneLine(CreatorUI::Words(does, "", TextRole::BodySmall));
    row.action_ = OneLine(CreatorUI::Words(does, "", TextRole::Caption, ColorRole::TextSecondary));
    const auto button = [&](const char* name, const char* icon, const char* tip, const char* word,
                            void (TasksListElement::*press)()) {
      // The row is captured by reference, which holds because the callbacks belong to the row
      // itself. Play and stop are both made here; UpdatePlayStopButton shows one of them at a
      // time.
      QueltButton& made = CreatorUI::IconButton(card, name, icon, tip, {&row, press});
      AddWord(made, word);
      return Ref<QueltButton>(made);
    };
    row.playbtn_ =
        button("Play", "play_arrow", "events.older.play.tip", "events.older.play", &TasksListElement::OnClickPlayBtn);
    row.stopbtn_ =
        button("Stop", "stop", "events.older.stop.tip", "events.older.stop", &TasksListElement::OnClickStopBtn);
    row.editBtn_ =
        button("Edit", "edit", "events.older.edit.tip", "events.older.edit.tip", &TasksListElement::OnClickEditEvent);
    // Handed over as a function, so that the items can be made from the event the row shows by
    // then.
    CreatorUI::MoreMenu(card, [&row] { return row.Menu(); });
  });
}

// The id must change along with the labels, since every button and the menu act on it alone.
void TasksListElement::SetData(const QueltEventTrigger& event, int number) {
  eventId = event.id;
  Say(number_, std::to_string(number));
  Say(taskName_, event.ShownName());
  Say(description_, event.ShownDescription());
  Say(trigger_, OlderEventWords::Trigger(event.trigger));
  Say(action_, OlderEventWords::FirstStep(event));
  UpdatePlayStopButton(event.isStarted);
}

void TasksListElement::FitTo(float width) {
  constexpr float RoomForWhatItDoes = 640;
  // Below 640 the column for trigger and first step gives its 230 to the names: at 639 it is
  // hidden, at 640 it is shown.
  does_->SetActive(width >= RoomForWhatItDoes);
}

// A started event can only be stopped, not edited, until it has ended. Menu turns off listing and
// deleting for it in the same way.
void TasksListElement::UpdatePlayStopButton(bool started) {
  playbtn_->node().SetActive(!started);
  stopbtn_->node().SetActive(started);
  editBtn_->SetInteractable(!started);
}

// While it is open, the row may come to show another event.
std::vector<Item> TasksListElement::Menu() {
  // An event that has been deleted meanwhile gives an empty menu.
  const std::shared_ptr<const QueltEventTrigger> event = Events::Find(eventId);
  if (!event) return {};
  std::vector<Item> items;
  items.push_back(Item::Keyed("events.older.list.tip", "playlist_add", Action<>([id = eventId] { ListTask(id); }))
                      .Off(event->isStarted));
  // Looks the event up again when pressed, so the copy is made from its present content, and
  // nothing happens if it is gone.
  items.push_back(Item::Keyed("events.older.clone", "library_add", Action<>([id = eventId] {
                                if (auto now = Events::Find(id))
                                  QueltTriggerEventsUiManager::Ensure().CloneParams(*now);
                              })));
  items.push_back(Item::Keyed("common.delete", "delete", Action<>([id = eventId] { AskToDelete(id).Forget(); }), true)
                      .Off(event->isStarted));
  return items;
}

void TasksListElement::ListTask(const std::string& id) {
  // Comes first so that a missing time gets marked in the window. The optional is tested for
  // holding a value, so a returned 0 would be listed like any other time.
  const std::optional<int> seconds = QueltEventsScenariosUiManager::Ensure().CheckTimeField();
  if (!seconds || !Events::Find(id)) return;
  QueltEventsScenarios::Add(id, *seconds);
  QueltToasts::ShowKey("events.older.listed", ToastKind::Success);
}

// Takes its own copy of the id, because the row may be filled with another event or removed while
// the question is open.
Task<> TasksListElement::AskToDelete(std::string id) {
  const std::string title = QueltLoc::Get("events.older.delete.title"),
                    message = QueltLoc::Get("events.older.delete.text");
  if (co_await UI::MeansToDelete(title, message)) Events::Delete(id);
}

// Events that are tasks begin when it is their turn.
void TasksListElement::OnClickPlayBtn() {
  // A missing event is passed over silently; one that is a task gets a notice instead of starting.
  // The buttons don't switch here but when UpdatePlayStopButton is next called with the new state.
  if (!Events::Find(eventId)) return;
  if (QueltEventsScenarios::ItemExistsById(eventId))
    return QueltToasts::ShowKey("events.older.isTask", ToastKind::Info);
  Events::Start(eventId);
}

void TasksListElement::OnClickStopBtn() {
  if (Events::Find(eventId)) Events::Stop(eventId);
}

void TasksListElement::OnClickEditEvent() {
  if (auto event = Events::Find(eventId)) QueltTriggerEventsUiManager::Ensure().Edit(*event);
}

// ---- a group of them

EventGroupHeaderUI& EventGroupHeaderUI::Build(Node& parent, const Action<const std::string&>& toggle) {
  Box& row = CreatorUI::Row(parent, "Group", 10, Height);
  return row.node().Add<EventGroupHeaderUI>([&](EventGroupHeaderUI& head) {
    // Reads the group when pressed, so a header used again folds the group it shows now. The name
    // is copied first because toggle may lead to Setup, which overwrites group_ while the callee
    // still holds its reference.
    const Action<> fold(&head, [&head, toggle] { toggle(std::string(head.group_)); });
    head.collapseButton_ = CreatorUI::IconButton(row, "Collapse", "expand_more", "events.older.collapse.tip", fold);
    head.groupNameText_ = OneLine(CreatorUI::Words(row, "", TextRole::Subheading));
    head.playAllButton_ = CreatorUI::IconButton(row, "PlayAll", "play_arrow", "events.older.playAll.tip",
                                                {&head, [&head] { head.Run(true); }});
    head.stopAllButton_ = CreatorUI::IconButton(row, "StopAll", "stop", "events.older.stopAll.tip",
                                                {&head, [&head] { head.Run(false); }});
    AddWord(*head.playAllButton_, "events.older.playAll");
    AddWord(*head.stopAllButton_, "events.older.stopAll");
  });
}

void EventGroupHeaderUI::Setup(const std::string& group, size_t events, bool collapsed) {
  group_ = group;
  // The count is passed twice: once to choose the plural form and once to be put into the words. A
  // group of 3 shows its name followed by the wording for 3 in brackets.
  const int count = static_cast<int>(events);
  Say(groupNameText_,
      OlderEventWords::Group(group) + " (" + QueltLoc::Plural("events.older.count", count, {count}) + ")");
  collapseButton_->ShowPicture(collapsed ? "chevron_right" : "expand_more");
  // The right is read only here, so a change in it shows on these buttons at the next Setup.
  const bool may = ScenePermissionService::IsOwnerOrGlobalAdmin();
  for (const Ref<QueltButton>& button : {playAllButton_, stopAllButton_}) button->SetInteractable(may);
}

void EventGroupHeaderUI::Run(bool start) {
  // Collects the group's events at the moment of pressing, including those added since Setup. The
  // shared Run also serves other callers and leaves out the tasks when starting.
  QueltEventsScenariosUiManager::Run(Events::GetEventsByGroup(group_), start);
}

}  // namespace Quelt::Creator
