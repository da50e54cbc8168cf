/*
 * Shows the window for a scene's lab rules, its snapshots and the substances it offers. One
 * lasting instance listens for changes, while the modal is made anew at each opening. Fill draws
 * the page from shown_, a copy of the settings; Change alters that copy and the stored settings
 * alike, so Follow can tell one's own change from someone else's and redraws for the latter.
 * Snapshots are asked for and drawn when the answer comes.
 */
#include "app/lab/studio/LabSceneWindow.h"

#include "app/interface/kit/QueltDates.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/Halves.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/studio/LabStudio.h"
#include "app/making/saving/SavedLine.h"
#include "base/words/Dates.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

using Creator::CreatorUI;
using UI::ButtonVariant, UI::ControlSize, UI::QueltButton, UI::QueltLoc, UI::TextRole;
using UI::QueltToasts, UI::ToastKind;
using Factory = UI::QueltUIFactory;

namespace {
constexpr int LongestName = 80;  // of a snapshot, as the backend keeps it
}

void LabSceneWindow::Open() {
  // The listeners are added just once, with the instance; adding them at each opening would run
  // them several times per change.
  if (!instance_) {
    instance_ = Scenes::Kept().Add("QueltLabScene").Add<LabSceneWindow>();
    LabScene::Changed->Listen(instance_.Get(), &LabSceneWindow::Follow);
    LabState::Changed->Listen(instance_.Get(), &LabSceneWindow::ListSnapshots);
    LabSubstances::Changed->Listen(instance_.Get(), &LabSceneWindow::FollowSubstances);
  }
  instance_->Show();
}

// An empty modal_ stands for a closed window, and Follow, FollowSubstances and ListSnapshots then
// do nothing. The typed name and the known snapshots are dropped at each opening, and shown_ is
// read before Fill needs it. Offering is called last; in edit mode LabLibrary answers it by
// loading the user's own definitions.
void LabSceneWindow::Show() {
  modal_ = CreatorUI::MakeModal("QueltLabScene", "lab.scene.title", 640, 760);
  modal_->Closing.Listen(this, [this] { modal_ = nullptr; });
  Node& footer = modal_->footer->node();
  CreatorUI::Button(footer, "lab.scene.studio", ButtonVariant::Secondary, "science", {this, [this] {
                                                                                        modal_ = nullptr;
                                                                                        LabStudio::Open();
                                                                                      }});
  SavedLine::Add(footer, {});
  CreatorUI::Button(footer, "common.done", ButtonVariant::Primary, "check", {this, [this] { modal_ = nullptr; }});
  name_.clear();
  known_.reset();
  shown_ = LabScene::Settings();
  CreatorUI::Refill(*modal_->body, {this, &LabSceneWindow::Fill});
  modal_->Show(true);
  (*LabSubstances::Offering)();
}

void LabSceneWindow::Fill() {
  Node& page = modal_->body->node();
  CreatorUI::Hint(page, "lab.scene.hint").SetWrap(true);
  const auto [first, second] = Creator::Halves::In(page);
  AddReadings(first);
  AddRules(first);
  AddSnapshots(second);
  AddSubstances(page);
}

// Changes made here are shown already: the first ones of a scene take a moment to come back. Others may change the
// rules too.
void LabSceneWindow::Follow() {
  // Compares the written records, so that the echo of a change made here doesn't rebuild the page
  // under the user's hands.
  if (!modal_ || Record::Write(shown_) == Record::Write(LabScene::Settings())) return;
  shown_ = LabScene::Settings();
  CreatorUI::Refill(*modal_->body, {this, &LabSceneWindow::Fill});
}

// One's own come a moment later, from the library.
void LabSceneWindow::FollowSubstances() {
  if (modal_ && listed_ != LabSubstances::All().size()) CreatorUI::Refill(*modal_->body, {this, &LabSceneWindow::Fill});
}

// The change runs twice, on shown_ and on freshly read settings, so it must set a value and not
// flip one. Starting from the stored settings keeps what others have changed and shown_ doesn't
// have yet.
template <class F>
void LabSceneWindow::Change(F change) {
  LabSceneSettings settings = LabScene::Settings();
  change(shown_);
  change(settings);
  LabScene::Save(settings);
}

// ---- the rules

void LabSceneWindow::AddReadings(Node& page) {
  const auto& all = Readings::All;
  CreatorUI::Label(page, "lab.scene.readings", TextRole::BodyStrong);
  // The three words have to stand in the order of Readings::All, because the place chosen is used
  // as an index into it.
  CreatorUI::Choice(
      page, "Readings", {"lab.read.always", "lab.read.instrument", "lab.read.never"},
      Creator::CreatorLists::PlaceIn(all, shown_.readings),
      {this, [this](int place) {
         Change([&](LabSceneSettings& rules) { rules.readings = Readings::All[static_cast<size_t>(place)]; });
       }});
}

void LabSceneWindow::AddRules(Node& page) {
  // Each rule has a hint under its own key with ".hint" added, such as "lab.scene.safety.hint", so
  // a new rule needs both texts.
  const auto add = [&](const char* key, bool LabSceneSettings::* rule) {
    CreatorUI::SwitchRow(page, key, key + std::string(".hint"), shown_.*rule,
                         {this, [this, rule](bool on) {
                            Change([&](LabSceneSettings& rules) { rules.*rule = on; });
                            // What was kept is cleared when the rule is switched off, after the
                            // rule itself has been saved.
                            if (rule == &LabSceneSettings::keepState && !on) LabState::ClearKept();
                          }});
  };
  add("lab.scene.safety", &LabSceneSettings::safety);
  add("lab.scene.goggles", &LabSceneSettings::goggles);
  add("lab.scene.people", &LabSceneSettings::peopleBlock);
  add("lab.scene.keep", &LabSceneSettings::keepState);
}

// ---- the lab as it was

void LabSceneWindow::AddSnapshots(Node& page) {
  CreatorUI::Label(page, "lab.snap.title", TextRole::BodyStrong);
  CreatorUI::Hint(page, "lab.snap.hint").SetWrap(true);
  Box& row = CreatorUI::Row(page, "SnapAdd", 8, 40);
  // name_ holds what is typed, so that a half-written name survives a refill of the page.
  CreatorUI::Field(row, "lab.snap.name", name_, {this, [this](const std::string& typed) { name_ = typed; }}).limit =
      LongestName;
  CreatorUI::Button(row, "lab.snap.save", ButtonVariant::Secondary, "save", {this, &LabSceneWindow::SaveSnapshot},
                    ControlSize::Small);
  // Has to be set before the list is shown or asked for, since ShowSnapshots draws into it.
  snapshots_ = CreatorUI::Column(page, "Snaps", 6).node();
  if (known_) ShowSnapshots(&*known_);  // until they are read again, what lies below would jump
  ListSnapshots();
}

// Doesn't redraw the list itself; ListSnapshots does so when LabState::Changed is raised.
void LabSceneWindow::SaveSnapshot() {
  LabState::SaveSnapshot(name_, {this, [](bool saved) {
                                   QueltToasts::ShowKey(saved ? "lab.snap.saved" : "lab.studio.saveFailed",
                                                        saved ? ToastKind::Success : ToastKind::Warning, 3.5f);
                                 }});
}

void LabSceneWindow::ListSnapshots() {
  if (modal_) LabState::List({this, &LabSceneWindow::ShowSnapshots});
}

// Takes null for a list that couldn't be read, which gets another hint than an empty one. Null
// also leaves known_ as it was, so the last list read is there for the next refill.
void LabSceneWindow::ShowSnapshots(const std::vector<LabState::Snap>* snapshots) {
  // The answer may come after the column is gone.
  if (!snapshots_) return;
  CreatorUI::Clear(*snapshots_);
  if (!snapshots || snapshots->empty())
    CreatorUI::Hint(*snapshots_, snapshots ? "lab.snap.none" : "lab.snap.unread").SetWrap(true);
  if (!snapshots) return;
  // AddSnapshots passes known_ itself, and then this assigns the list to itself, which changes
  // nothing.
  known_ = *snapshots;
  for (const LabState::Snap& snap : *snapshots) {
    Box& row = CreatorUI::Row(*snapshots_, "Snap", 8, 40);
    std::string words = snap.name;
    // A snapshot whose time is below 1 is shown by its name alone.
    if (snap.at >= 1) words += "  ·  " + UI::QueltDates::DayTime(Dates::FromSeconds(static_cast<double>(snap.at)));
    Label& name = CreatorUI::Words(row, words);
    Factory::Size(name.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis), 10, 24, 1);
    CreatorUI::IconButton(row, "Restore", "history", "lab.snap.restore",
                          {this,
                           [id = snap.id] {
                             LabState::RestoreSnapshot(id, [](bool found) {
                               QueltToasts::ShowKey(found ? "lab.snap.restored" : "lab.snap.missing",
                                                    found ? ToastKind::Success : ToastKind::Warning, 3.5f);
                             });
                           }},
                          ControlSize::Small);
    CreatorUI::IconButton(row, "Delete", "delete", "lab.snap.delete",
                          {this,
                           [id = snap.id] {
                             LabState::DeleteSnapshot(id, [](bool gone) {
                               if (!gone) QueltToasts::ShowKey("lab.snap.deleteFailed", ToastKind::Warning, 3.5f);
                             });
                           }},
                          ControlSize::Small);
  }
}

// ---- what it offers

namespace {

// Goes through the substances that a scene can offer, leaving out those marked onlyMade. An empty
// list in the settings means that everything is offered, so a scene in which nobody has chosen
// needs no entries.
template <class F>
void EachOffered(const LabSceneSettings& settings, F tell) {
  for (const SubstanceDef& one : LabSubstances::All()) {
    if (!one.onlyMade) tell(one, settings.substances.empty() || std::ranges::count(settings.substances, one.id) > 0);
  }
}

}  // namespace

void LabSceneWindow::AddSubstances(Node& page) {
  CreatorUI::Label(page, "lab.scene.substances", TextRole::BodyStrong);
  CreatorUI::Hint(page, "lab.scene.substances.hint").SetWrap(true);
  Box& grid = CreatorUI::Grid(page, "Subs", {280, 40}, 8);
  // FollowSubstances compares with this number and refills the page when it differs.
  listed_ = LabSubstances::All().size();
  EachOffered(shown_, [&](const SubstanceDef& one, bool offered) {
    QueltButton& button =
        Creator::CreatorLists::Chip(grid, {one.id, one.Name()}, offered, {this, [this, id = one.id] { Toggle(id); }});
    button.node().name = "Sub_" + one.id;
    Factory::Size(*button.label).SetMinWidth(0).SetPreferredWidth(button.label->Preferred().x + 1);
  });
}

// Writes the whole list anew. With a, b and c and an empty setting, a press on b gives a and c;
// another press gives a, b and c. The list is complete before Change writes to shown_, from which
// it is read.
void LabSceneWindow::Toggle(const std::string& substance) {
  std::vector<std::string> offered;
  EachOffered(shown_, [&](const SubstanceDef& one, bool now) {
    // Keeps the others as they are and turns the pressed one round: offered and pressed drops out,
    // not offered and pressed comes in.
    if (now != (one.id == substance)) offered.push_back(one.id);
  });
  Change([&](LabSceneSettings& rules) { rules.substances = offered; });
  // Follow won't redraw for a change made here, so the chips are refilled by hand. This stays
  // last, as it replaces the chip whose action is running.
  CreatorUI::Refill(*modal_->body, {this, &LabSceneWindow::Fill});
}

}  // namespace Quelt::Interactables
