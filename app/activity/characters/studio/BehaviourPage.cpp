/*
 * Shows how a character behaves and lets its maker change it, on three cards: talking, moving, and
 * what it does by itself. The controls take their first values from `behaviour()`. Switches and
 * lists write through `Do`, sliders through the document's `Type`, so that every change goes by
 * the studio's document. The whole page is rebuilt when it is shown or another dialogue is picked,
 * and the rows for barks also by themselves, when their switch is turned.
 */
#include "app/activity/characters/studio/BehaviourPage.h"

#include "app/activity/characters/DialogueRow.h"
#include "app/activity/characters/studio/PhrasesPage.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/BelowField.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/PanelCards.h"
#include "app/making/panels/CreatorLinks.h"
#include "base/Numbers.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float LabelWidth = 170;

CreatorUI::Say Metres() {
  return [](float value) { return QueltLoc::Get("characters.metres.value", {UI::QueltNumbers::Say(value, "0.0")}); };
}

}  // namespace

BehaviourPage::BehaviourPage(CharacterStudio& studio) : studio_(studio) {
  page_ = studio.window().Page(CharacterStudio::PageWidth, CharacterStudio::Behaviour);
  // The cards are put on `page_`, so it has to be there first.
  Rebuild();
}

// Its name, and the groups of its phrases, may be others now.
void BehaviourPage::Show() { Rebuild(); }

void BehaviourPage::Build() {
  BuildTalking(SettingsGroup(*page_, "Talking", "characters.talking.title"));
  BuildMoving(SettingsGroup(*page_, "Moving", "characters.moving.title"));
  BuildIdle(SettingsGroup(*page_, "Idle", "characters.idle.title"));
}

// The change sees only the behaviour of the open character, not the rest of its definition.
void BehaviourPage::Do(const Change& change) {
  studio_->document().Do([&](CharacterDef& open) { change(open.behaviour); });
}

// `set` gets the behaviour that is open at the time of the click, so it must not hold on to one
// from when the page was built.
Toggle& BehaviourPage::Turn(Node& card, const std::string& key, bool on,
                            std::function<void(CharacterBehaviour&, bool)> set) {
  return CreatorUI::SwitchRow(card, key, key + ".hint", on, {this, [this, set = std::move(set)](bool now) {
                                                               Do([&](CharacterBehaviour& open) { set(open, now); });
                                                             }});
}

// Rows that depend on a switch. While it is off they stay in sight, but pale and without effect,
// so the page doesn't jump and their values are kept.
Box& BehaviourPage::Below(Node& card, Toggle& turn, std::string name) {
  Box& rows = CreatorUI::Column(card, std::move(name), 10);
  Group& group = rows.node().Add<Group>();
  const auto show = [&group](bool on) {
    group.SetInteractable(on);
    group.SetAlpha(on ? 1 : 0.45f);
  };
  // Once for the state it has now, as `changed` only tells of later ones.
  show(turn.isOn());
  turn.changed.Listen(Action<bool>(&group, show));
  return rows;
}

void BehaviourPage::Slide(Node& card, const std::string& key, Range range, float value, CreatorUI::Say say,
                          std::function<void(CharacterBehaviour&, float)> set) {
  // Only some sliders have a tip, so the text is looked for first.
  const std::string tip = QueltLoc::Exists(key + ".tip") ? key + ".tip" : "";
  // The key alone isn't enough: "characters.idle.within" is used under "Looks" and under "Barks",
  // and only the card's name tells the two apart.
  const std::string place = card.name + key;
  CreatorUI::SliderRow(card, key, range.least, range.most, value, std::move(say),
                       {this,
                        [this, place, step = range.step, set = std::move(set)](float moved) {
                          // To the nearest step: 1.27 with steps of 0.1 becomes 1.3, and 52 with
                          // steps of 5 becomes 50.
                          const float rounded = std::nearbyint(moved / step) * step;
                          studio_->document().Type(place, [&](CharacterDef& open) { set(open.behaviour, rounded); });
                        }},
                       LabelWidth, tip);
}

// ---- a conversation

void BehaviourPage::BuildTalking(Node& card) {
  DialogueRow::Build(card, LabelWidth, studio_->character(), behaviour().dialogue,
                     {this, [this](const std::string& picked) {
                        Do([&](CharacterBehaviour& open) { open.dialogue = picked; });
                        Rebuild();  // the buttons beside it are for this one, and a new one is chosen without the list
                      }});
  HintBelow(card, LabelWidth, "characters.talking.hint", {studio_->character().Name()});
}

// ---- getting about

void BehaviourPage::BuildMoving(Node& card) {
  const CreatorUI::Say speed = [](float value) {
    return QueltLoc::Get("characters.speed.value", {UI::QueltNumbers::Say(value, "0.0")});
  };
  Slide(card, "characters.moving.walk", {0.5f, 2.5f, 0.1f}, behaviour().walkSpeed, speed,
        [](CharacterBehaviour& open, float value) { open.walkSpeed = value; });
  Slide(card, "characters.moving.run", {1.5f, 6, 0.1f}, behaviour().runSpeed, speed,
        [](CharacterBehaviour& open, float value) { open.runSpeed = value; });
  Turn(card, "characters.moving.solid", behaviour().solid, [](CharacterBehaviour& open, bool on) { open.solid = on; });
  // The switch knows two ways: whatever isn't straight shows as on, and turning it on writes
  // `WayAround`.
  Turn(card, "characters.moving.around", behaviour().way != CharacterBehaviour::WayStraight,
       [](CharacterBehaviour& open, bool on) {
         open.way = on ? CharacterBehaviour::WayAround : CharacterBehaviour::WayStraight;
       });
}

// ---- what it does by itself

void BehaviourPage::BuildIdle(Node& card) {
  const IdleLife& idle = behaviour().idle;
  Toggle& looks = Turn(card, "characters.idle.look", idle.lookAt.on,
                       [](CharacterBehaviour& open, bool on) { open.idle.lookAt.on = on; });
  Slide(Below(card, looks, "Looks"), "characters.idle.within", {1, 10, 0.5f}, idle.lookAt.radius, Metres(),
        [](CharacterBehaviour& open, float value) { open.idle.lookAt.radius = value; });
  Factory::Divider(card);
  Toggle& strolls = Turn(card, "characters.idle.wander", idle.wander.on,
                         [](CharacterBehaviour& open, bool on) { open.idle.wander.on = on; });
  // A pause is kept as the shortest and the longest time. With fewer than two entries there is no
  // longest, and 0 lets the slider's value win in both places below.
  const auto longest = [](const WanderRule& wander) { return wander.pause.size() > 1 ? wander.pause[1] : 0; };
  Slide(
      Below(card, strolls, "Strolls"), "characters.idle.pause", {1, 30, 1},
      idle.wander.pause.empty() ? 5 : idle.wander.pause[0],
      [this, longest](float value) {
        // Read from the behaviour at each call, so the text names the same pair that is written
        // below. With 3 to 10 seconds, a slider at 8 says 8 to 10.
        const float most = std::max(value, longest(behaviour().idle.wander));
        return QueltLoc::Get("characters.pause.value", {Numbers::Format(value, "0"), Numbers::Format(most, "0")});
      },
      [longest](CharacterBehaviour& open, float value) {
        // The longest is pushed along, never pulled back: 3 to 6 moved to 8 becomes 8 to 8, and
        // back at 4 it is 4 to 8. So the first is never above the second.
        open.idle.wander.pause = {value, std::max(value, longest(open.idle.wander))};
      });
  Factory::Divider(card);
  Toggle& speaks = Turn(card, "characters.idle.barks", idle.barks.on, [this](CharacterBehaviour& open, bool on) {
    // Asked for when the switch is turned, as the phrases may have changed since the page was
    // built.
    const std::vector<std::string> sets = PhrasesPage::Sets(studio_->character());
    BarksRule& barks = open.idle.barks;
    barks.on = on;
    // The character says the group of phrases that the list below shows.
    if (on && !sets.empty() && std::ranges::find(sets, barks.set) == sets.end()) barks.set = sets.front();
    BuildBarks();
  });
  // Kept, since the switch above fills these rows again. It has to be set before `BuildBarks`,
  // which clears it first.
  barks_ = Below(card, speaks, "Barks");
  BuildBarks();
  Factory::Divider(card);
  Turn(card, "characters.idle.poses", idle.poses.on,
       [](CharacterBehaviour& open, bool on) { open.idle.poses.on = on; });
}

void BehaviourPage::BuildBarks() {
  CreatorUI::Clear(*barks_);
  const BarksRule& barks = behaviour().idle.barks;
  const std::vector<std::string> sets = PhrasesPage::Sets(studio_->character());
  // Without phrases there is nothing to pick from, so a link to their tab takes the place of the
  // list. The sliders below stay in both cases.
  if (sets.empty()) {
    CreatorLinks::Row(*barks_, "characters.idle.barks.noPhrases", "characters.tab.phrases",
                      {this, [this] { studio_->window().OpenTab(CharacterStudio::Phrases); }});
  } else {
    CreatorUI::Dropdown(
        CreatorUI::LabelledRow(*barks_, "characters.idle.barks.set", LabelWidth), sets,
        CreatorLists::PlaceIn(sets, barks.set, -1),
        {this, [this, sets](int picked) {
           // `sets` is a copy from when the list was made, so the number picked still fits the
           // names that were shown.
           Do([&](CharacterBehaviour& open) { open.idle.barks.set = sets[static_cast<size_t>(picked)]; });
         }});
  }
  Slide(*barks_, "characters.idle.within", {1, 8, 0.5f}, barks.radius, Metres(),
        [](CharacterBehaviour& open, float value) { open.idle.barks.radius = value; });
  Slide(
      *barks_, "characters.idle.cooldown", {10, 120, 5}, barks.cooldown,
      [](float value) { return QueltLoc::Get("characters.cooldown.value", {Numbers::Format(value, "0")}); },
      [](CharacterBehaviour& open, float value) { open.idle.barks.cooldown = value; });
}

}  // namespace Quelt::Creator
