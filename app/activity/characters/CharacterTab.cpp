/*
 * Builds the inspector page of a character placed in a scene from the block of its placement, its
 * definition in the library and the points of the scene. Show lays out the rows from top to
 * bottom, and stops after the head while there is no definition, since later rows read it. Choices
 * about this one placement go through Change into its block, while a picked dialogue is saved to
 * the library. Moving takes time, so StartAt checks that the tab still shows the same element
 * before it writes.
 */
#include "app/activity/characters/CharacterTab.h"

#include "app/activity/characters/DialogueRow.h"
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/characters/QueltCharactersPanel.h"
#include "app/activity/characters/studio/CharactersSection.h"
#include "app/activity/lines/DialogueLibrary.h"
#include "app/activity/motions/MotionPicker.h"
#include "app/activity/paths/PointTab.h"
#include "app/activity/paths/QueltMoves.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/BelowField.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/HintApart.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/inspector/PickUpTab.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/KeepsName.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

std::vector<const QueltPoint*> CharacterTab::Points() {
  const std::vector<QueltPoint*> all = QueltPoints::All();
  std::vector<const QueltPoint*> points(all.begin(), all.end());
  // Stable, so points whose names compare equal keep the order of QueltPoints::All and don't swap
  // places from one build of the page to the next.
  std::ranges::stable_sort(points, [](auto* a, auto* b) { return Text::Order(a->Name(), b->Name()) < 0; });
  return points;
}

template <class F>
void CharacterTab::Change(F change, bool rebuild) {
  Edit(change, rebuild);
}

// The definition comes later than the block, and may change by itself.
std::string CharacterTab::Said(const RuntimeMadeObject& object) const {
  const auto* character = object.node().Get<QueltCharacter>();
  const QueltCharacter::Definition def = character ? character->Def() : nullptr;
  // With definition "c1" at version 4, a copy of one's own and three points, "|c1@4|mine3" is
  // added to the base text. Each part stands for something the rows depend on that an edit of the
  // block doesn't touch.
  return FeatureTab::Said(object) + (def ? "|" + def->id + "@" + std::to_string(def->version) : "") +
         (character && QueltCharacters::Library().FindMine(character->block().libraryId) ? "|mine" : "") +
         (character && character->IsGone() ? "|gone" : "") + std::to_string(QueltPoints::All().size());
}

void CharacterTab::Show(Node& page, QueltCharacter& character) {
  AddHead(page);
  if (!character.Def()) {
    CreatorUI::Hint(page, character.IsGone() ? "characters.tab.gone" : "characters.tab.loading");
    return;
  }
  AddDialogue(page);
  AddPlace(page);
  AddPose(page);
  Factory::Divider(page);
  rows_.Begin(page, character.element(), [](const RuntimeMadeObject& one) { return one.node().Get<QueltCharacter>(); });
  OwnCopyRow::Build(rows_, "characters.tab.own.hint");
  rows_.Fill();
  Factory::Divider(page);
  AddIdle(page);
  Factory::Divider(page);
  AddTry(page);
  Factory::Divider(page);
  AddVersion(page);
  // AddPlace leaves the label for the facing empty; this fills it at once.
  Tick(character.element());
}

void CharacterTab::Tick(RuntimeMadeObject& object) {
  // There is no label until AddPlace has run, which needs a definition.
  if (!facing_) return;
  const float yaw = object.node().rotation().ToEuler().y;
  facing_->SetText(QueltLoc::Get("characters.tab.degrees", {Numbers::RoundToInt(yaw)}));
}

// Without a name of its own it goes by that of the library, also when that changes.
void CharacterTab::Rename(const std::string& typed) {
  if (!feature()) return;
  const std::string usual = feature()->Def() ? feature()->Def()->Name() : "";
  // Typing the library's own name counts as having none. If that is "Ana", then "Ana" or an empty
  // field clears the name in the block, and "Ben" is stored there.
  const bool isOwn = !typed.empty() && typed != usual;
  if (isOwn) Change([&](CharacterPlacement& changed) { changed.name = typed; });
  QueltRecords::Rename(feature()->element(), isOwn ? typed : usual);
  // The name is cleared rather than set to the usual one, because a stored copy would stay behind
  // when the library's name changes. The element has its usual name by now, before the rebuild is
  // asked for.
  if (!isOwn) Change([&](CharacterPlacement& changed) { changed.name.clear(); }, true);
}

void CharacterTab::AddHead(Node& page) {
  Node& head = NameHead::Add(page, "characters.kind", CreatorUI::C(ColorRole::Accent));
  // Trimmed first, so a name of nothing but spaces reaches Rename as empty and brings back the
  // usual one.
  TextField& name = CreatorUI::Field(head, "characters.sceneName.placeholder", feature()->Name(),
                                     {this, [this](const std::string& typed) { Rename(Text::Trim(typed)); }});
  Factory::FillWidth(CreatorUI::FieldBoxOf(name));
  const QueltCharacter::Definition& def = feature()->Def();
  if (!def) return;
  Box& which = CreatorUI::Row(page, "Which", 10, 52);
  QueltCharactersPanel::AddPicture(which, *def, 48);
  Box& words = CreatorUI::Column(which, "Words", 0);
  Factory::Size(words, -1, 44, 1).SetMinWidth(0);
  words.node().Get<ColumnLayout>()->SetAlign(Align::MiddleLeft);
  if (def->Name() != feature()->Name()) {  // here it has a name of its own
    Label& who = CreatorUI::Words(words, def->Name(), TextRole::BodyStrong);
    who.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  }
  if (const std::string role = def->role.Get(); !role.empty())
    CreatorUI::Words(words, role, TextRole::Caption, ColorRole::TextMuted).SetWrap(false).SetTags(false);
  AddEdit(which);
}

void CharacterTab::AddEdit(Node& row) {
  const std::string id = feature()->block().libraryId;
  const bool mine = bool(QueltCharacters::Library().FindMine(id));
  // The button opens the character whoever it belongs to; ownership changes only the tip. It holds
  // a copy of the id and not the tab, so the press doesn't depend on what the tab shows by then.
  QueltButton& edit = CreatorUI::Button(row, "characters.tab.edit", ButtonVariant::Secondary, "tune",
                                        Action<>([id] { CharactersSection::OpenAny(id); }), ControlSize::Small,
                                        mine ? "characters.tab.edit.tip" : "characters.tab.edit.notYours");
  // A block without a library id has nothing to open.
  edit.SetInteractable(!id.empty());
}

// The dialogue belongs to the character in the library, so it is the same wherever the character stands.
void CharacterTab::AddDialogue(Node& page) {
  // A choice changes the latest version: one that is kept goes on saying what it says.
  const auto mine =
      feature()->block().FollowsLatest() ? QueltCharacters::Library().FindMine(feature()->block().libraryId) : nullptr;
  // There is nothing to edit either when the placement keeps a numbered version or when the
  // library has no copy of one's own. The dialogue is then only named, and the row is left out if
  // there is none.
  if (!mine) {  // what it says is somebody else's too
    // One branch is a temporary, so the whole expression yields a copy, and the reference keeps
    // that copy alive to the end of this block.
    const std::string& dialogue = feature()->Def() ? feature()->Def()->behaviour.dialogue : std::string();
    if (dialogue.empty()) return;
    Box& row = CreatorUI::LabelledRow(page, "characters.talking.dialogue", InspectorTab::LabelWidth);
    // A dialogue may carry a version after "@": "d7@3" is looked up as "d7". Without "@", find
    // gives npos and substr keeps the whole text.
    CreatorUI::Words(row, DialogueLibrary::Library().NameOf(dialogue.substr(0, dialogue.find('@'))),
                     TextRole::BodySmall);
    return;
  }
  DialogueRow::Build(page, InspectorTab::LabelWidth, *mine, feature()->Def()->behaviour.dialogue,
                     Action<const std::string&>([id = mine->id](const std::string& picked) {
                       // Looked up again at the moment of the choice, since Save takes a whole
                       // document: starting from the one found while building the row would undo
                       // whatever was saved in between.
                       const auto latest = QueltCharacters::Library().FindMine(id);
                       if (!latest) return;
                       CharacterDef changed(*latest);
                       changed.behaviour.dialogue = picked;
                       QueltCharacters::Library().Save(std::move(changed)).Forget();
                     }));
}

void CharacterTab::AddVersion(Node& page) {
  const CharacterPlacement& placed = feature()->block();
  // The number offered for keeping is the present one while the latest is followed, otherwise the
  // one already kept. At version 4, the second entry stores "4", even if version 5 appears while
  // the list is open, because the callback holds its own copy.
  const std::string kept = placed.FollowsLatest() ? std::to_string(feature()->Def()->version) : placed.version;
  Box& row =
      CreatorUI::LabelledRow(page, "characters.tab.versions", InspectorTab::LabelWidth, "characters.tab.versions.tip");
  Factory::FillWidth(
      CreatorUI::Dropdown(row, {QueltLoc::Get("characters.tab.latest"), QueltLoc::Get("characters.tab.keep", {kept})},
                          placed.FollowsLatest() ? 0 : 1,
                          {this,
                           [this, kept](int chosen) {
                             // Its dialogue can be chosen for the latest version alone.
                             Change(
                                 [&](CharacterPlacement& changed) {
                                   changed.version = chosen == 0 ? CharacterPlacement::Latest : kept;
                                 },
                                 true);
                           }})
          .node());
}

// ---- where it is

Task<> CharacterTab::MoveHere(Ref<RuntimeMadeObject> element) {
  CreatorEdit::Spot spot = CreatorEdit::Here();
  // The spot looked at wins; without one, the place from Here() is used.
  if (const auto looked = CreatorEdit::Looked()) spot.place = *looked;
  // Half a turn from the heading in Here(), so a heading of 30 gives 210 and the character faces
  // back along it.
  co_await (*CreatorEdit::move)(element, spot.place, Quaternion::Around(Up, spot.heading + 180));
}

// It goes there first, so that undoing it brings the character back to where it is now. Being moved ends what was
// chosen before.
Task<> CharacterTab::StartAt(Ref<RuntimeMadeObject> element, std::string id) {
  // The id is taken by value because the task goes on after the caller's list has gone. When no
  // point has this id, nothing moves and only the start is written.
  const QueltPoint* point = QueltPoints::Get(id);
  if (point) co_await (*CreatorEdit::move)(element, point->Position(), point->Facing());
  // Emplaced only when there was a move, and alive to the end of the task so that it covers the
  // Change below. From here on the point is only tested for null, not read, as it may have gone
  // during the wait.
  std::optional<QueltEditRecorder::Quietly> partOfTheMove;  // one undo takes back both
  if (point) partOfTheMove.emplace();
  // During the wait the tab may have closed, the element may have gone or another may have been
  // chosen. Change writes to the present feature, so without this check the start could land in
  // the wrong character.
  if (!Ended() && element && feature() && &feature()->element() == element.Get())
    Change([&](CharacterPlacement& changed) { changed.start = id; });
}

void CharacterTab::AddPlace(Node& page) {
  RuntimeMadeObject& element = feature()->element();
  // Names and ids run in parallel, and the first entry has the empty id, which means no point. A
  // start whose point no longer exists leaves chosen at 0 and shows that entry.
  std::vector<std::string> names{QueltLoc::Get("characters.tab.whereItStands")}, ids{""};
  int chosen = 0;
  for (const QueltPoint* point : Points()) {
    // Taken before the push, so the size is the index this point is about to get: the first point
    // becomes 1.
    if (point->Id() == feature()->block().start) chosen = static_cast<int>(ids.size());
    names.push_back(UI::QueltDefaultNames::Show(point->Name()));
    ids.push_back(point->Id());
  }
  Box& row = CreatorUI::LabelledRow(page, "characters.tab.start", InspectorTab::LabelWidth, "characters.tab.start.tip");
  Factory::FillWidth(CreatorUI::Dropdown(row, names, chosen,
                                         {this,
                                          [this, ids](int picked) {
                                            if (feature())
                                              StartAt(feature()->element(), ids[static_cast<size_t>(picked)]).Forget();
                                          }})
                         .node());
  Box& facing = CreatorUI::LabelledRow(page, "characters.tab.facing", InspectorTab::LabelWidth);
  facing_ = CreatorUI::Words(facing, "", TextRole::BodySmall);
  Factory::Size(*facing_, 44, 22, 0);
  // Each press adds 45 degrees, eight to a full turn. This action and the next are bound to the
  // element and not to the tab.
  CreatorUI::IconButton(facing, "Turn", "rotate_right", "characters.tab.turn.tip",
                        {&element, [&element] { PointTab::Turn(element, 45); }}, ControlSize::Small,
                        ButtonVariant::Secondary);
  CreatorUI::Button(BelowField(facing), "characters.tab.moveHere", ButtonVariant::Secondary, "pin_drop",
                    {&element, [&element] { MoveHere(element).Forget(); }}, ControlSize::Small,
                    "characters.tab.moveHere.tip");
}

void CharacterTab::AddPose(Node& page) {
  Box& row = CreatorUI::LabelledRow(page, "characters.tab.pose", InspectorTab::LabelWidth, "characters.tab.pose.tip");
  MotionPicker::Field(row, {.category = "sitting",
                            .chosen = feature()->block().pose,
                            .pick = {this,
                                     [this](const std::string& motion) {
                                       Change([&](CharacterPlacement& changed) { changed.pose = motion; });
                                     }},
                            .orNone = true,
                            .goesOn = true,
                            .noneKey = "characters.tab.pose.standing",
                            .look = feature()->Def()->body.File()});
}

// ---- what it does by itself

void CharacterTab::AddIdle(Node& page) {
  const std::optional<IdleLife>& own = feature()->block().idle;
  // False only when the block has an idle life of its own with all four parts off. Without one the
  // switch shows on, whatever the library's rules say.
  const bool lives = !own || own->lookAt.on || own->wander.on || own->barks.on || own->poses.on;
  const char* hint = !own    ? "characters.tab.idle.studio"
                     : lives ? "characters.tab.idle.here"
                             : "characters.tab.idle.off";
  const auto live = [this](bool on) {
    const auto change = [&](CharacterPlacement& changed) {
      // The points between which it strolls were chosen here: they come back with the rest.
      std::vector<std::string> points;
      // Moved out before the reset on the next line, which would destroy them.
      if (changed.idle) points = std::move(changed.idle->wander.points);
      changed.idle = std::nullopt;
      // With no points to keep, being on needs nothing in the block: left empty, it follows the
      // library's idle life, later changes included.
      if (on && points.empty()) return;
      IdleLife life;
      // A fresh IdleLife has looking and poses on, strolling and barks off, so switching off has
      // to clear only the first two.
      if (on)
        life = feature()->Def()->behaviour.idle;
      else
        life.lookAt.on = life.poses.on = false;
      // Points survive both ways. With "a" and "b" chosen, off stores a silent life that still
      // holds them, and on stores the library's rules with "a" and "b" in place of its own points.
      life.wander.points = std::move(points);
      changed.idle = std::move(life);
    };
    Change(change, true);
  };
  CreatorUI::SwitchRow(page, "characters.tab.idle", hint, lives, {this, live});
  // Whether it strolls at all is decided in the library; here one only chooses between which
  // points.
  if (lives && feature()->Def()->behaviour.idle.wander.on) AddWander(page);
}

void CharacterTab::AddWander(Node& page) {
  const std::vector<const QueltPoint*> points = Points();
  if (points.empty()) return (void)CreatorLinks::ToTool(page, "characters.tab.wander.noPoints", "points");
  HintApart(page, "characters.tab.wander");
  Box& grid = CreatorUI::Grid(page, "Points", {120, 32}, 6);
  const std::vector<std::string>& strolls = feature()->Idle()->wander.points;
  for (const QueltPoint* point : points) {
    const std::string id = point->Id();
    const bool chosen = std::ranges::find(strolls, id) != strolls.end();
    const auto press = [this, id] {
      const auto change = [&](CharacterPlacement& changed) {
        // The first press copies the library's idle life into the block, as the points need a
        // place there. From then on that copy stands in for the library's rules.
        if (!changed.idle) changed.idle = feature()->Def()->behaviour.idle;
        std::vector<std::string>& ids = changed.idle->wander.points;
        // A press toggles: erase returns 0 if the id wasn't there, and it is then added at the
        // end. From "a", "b", pressing "a" leaves "b", and pressing it again gives "b", "a".
        if (std::erase(ids, id) == 0) ids.push_back(id);
      };
      Change(change, true);
    };
    CreatorLists::Chip(grid, {id, UI::QueltDefaultNames::Show(point->Name())}, chosen, {this, press});
  }
}

void CharacterTab::AddTry(Node& page) {
  // Also keeps the lookup in ids below within range, since it needs at least one entry.
  if (Points().empty()) return;
  Box& row = CreatorUI::LabelledRow(page, "characters.tab.try", InspectorTab::LabelWidth, "characters.tab.try.tip");
  std::vector<std::string> names, ids;
  int chosen = 0;
  for (const QueltPoint* point : Points()) {
    if (point->Id() == tryPoint_) chosen = static_cast<int>(ids.size());
    names.push_back(QueltLoc::Get("characters.tab.walkTo", {UI::QueltDefaultNames::Show(point->Name())}));
    ids.push_back(point->Id());
  }
  // The last choice is found again when the page is rebuilt. If its point has gone, chosen is
  // still 0 and the first point takes over, so the button matches what the list shows.
  tryPoint_ = ids[static_cast<size_t>(chosen)];
  Factory::FillWidth(
      CreatorUI::Dropdown(row, names, chosen,
                          {this, [this, ids](int picked) { tryPoint_ = ids[static_cast<size_t>(picked)]; }})
          .node());
  CreatorUI::IconButton(row, "Play", "play_arrow", "characters.tab.try.play.tip",
                        {this,
                         [this] {
                           // Fetched by id at the press, because the point may have been removed
                           // since the row was built. The choice lives in the tab alone and isn't
                           // written to the block.
                           const QueltPoint* point = QueltPoints::Get(tryPoint_);
                           if (point && feature())
                             QueltMoves::Rehearse(feature()->node(), point->Position(), point->Yaw()).Forget();
                         }},
                        ControlSize::Small, ButtonVariant::Primary);
}

}  // namespace Quelt::Creator
