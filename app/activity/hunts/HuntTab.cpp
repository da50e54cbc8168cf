/*
 * Builds the page where makers edit a hunt, and the panel that lists all hunts and adds new ones.
 * The page is drawn from the hunt's block, and its controls write back through Change, which hands
 * a small edit to QueltRecords. The edits touch only their own field of the block they are given,
 * not a copy from when the page was drawn, so other changes made meanwhile stay. Picking an object
 * in the room goes through callbacks that may answer much later.
 */
#include "app/activity/hunts/HuntTab.h"

#include "app/activity/items/QueltItems.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/blocks/workspace/picking/ObjectRolePicker.h"
#include "app/interface/kit/InEveryLanguage.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/KeepsName.h"
#include "app/making/panels/LanguageRow.h"
#include "app/making/panels/NewNumber.h"
#include "app/making/panels/NewThing.h"
#include "app/making/panels/TranslationHint.h"
#include "app/making/toolbox/RoomyFloor.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
constexpr size_t LongestTitle = 60;
constexpr int Usual = 3;  // things with a tag

// The maker points at an object, which becomes an item to find, or a spot where items have to go.
void FindObject(const Ref<QueltHunt>& hunt) {
  // The hunt is held by a Ref and checked in the answer, because it may be removed while the maker
  // is still choosing an object.
  ObjectRolePicker::Ask(
      QueltItem::Kind, "items.hunt.find.pick", Action<RuntimeMadeObject&>([hunt](RuntimeMadeObject& made) {
        if (!hunt) return;
        QueltRecords::Change(*hunt, [&](HuntBlock& block) { block.find.push_back({.placed = made.objectApiID}); });
      }));
}

void NewSpot(const Ref<QueltHunt>& hunt) {
  ObjectRolePicker::Ask(QueltDropSpot::Kind, "items.hunt.spot.pick",
                        Action<RuntimeMadeObject&>([hunt](RuntimeMadeObject& made) {
                          if (!hunt) return;
                          QueltRecords::Change(*hunt, [&](HuntBlock& block) { block.spot = made.objectApiID; });
                        }));
}

}  // namespace

// ---- the page of a hunt

std::string HuntTab::Said(const RuntimeMadeObject& object) const {
  // Joins in what the page shows from outside the hunt: the language being edited, whether the
  // library has been read, and the names and tags on offer. Two such texts differ as soon as one
  // of these does, even when the hunt itself is unchanged.
  std::string said = FeatureTab::Said(object) + language_ + (QueltItems::Library().MineRead() ? "|read" : "");
  for (const QueltItem* item : QueltItem::Present()) said += "|" + item->Name();  // what one may look for
  for (const QueltDropSpot* spot : QueltDropSpot::Present()) said += "|" + spot->Name();
  for (const std::string& tag : QueltItems::AllTags()) said += "#" + tag;
  return said;
}

template <class F>
void HuntTab::Change(F change) {
  // A control may still answer after the hunt has gone; then the edit is dropped.
  if (feature()) QueltRecords::Change(*feature(), change);
}

void HuntTab::Show(Node& page, QueltHunt& hunt) {
  AddNameHead(page, hunt.element(), "items.hunt.kind", CreatorUI::C(ColorRole::Accent), "items.hunt.namePlaceholder",
              hunt.Name());
  LanguageRow::Named(page, "items.hunt.title", language_,
                     {this, [this](const std::string& code) { language_ = code; }});
  TranslationHint::Add(CreatorUI::Field(page, "items.hunt.title.placeholder", hunt.block().title.In(language_),
                                        {this,
                                         [this](const std::string& typed) {
                                           Change([&](HuntBlock& block) {
                                             // Trimmed before it is cut, so spaces at the ends
                                             // don't use up any of the 60.
                                             UI::WriteForAll(block.title, language_,
                                                             Text::Cut(Text::Trim(typed), LongestTitle));
                                           });
                                         }}),
                       hunt.block().title, language_)
      .limit = LongestTitle;
  Factory::Divider(page);
  CreatorUI::Overline(page, "items.hunt.find");
  AddTargets(page);
  AddPicker(page);
  Factory::Divider(page);
  AddRules(page);
}

void HuntTab::AddTargets(Node& page) {
  // Expects a hunt to be there, as do AddPicker and AddRules, which read it without a check. Show
  // is given the hunt and calls all three.
  const HuntBlock& block = feature()->block();
  for (size_t i = 0; i < block.find.size(); ++i) {
    const HuntTarget& target = block.find[i];
    const QueltItem* item = QueltItem::Find(target.placed);
    // A target with no placed id is shown by its count and tag. One with an id shows the item's
    // name, or says that it is gone when the item no longer exists; the row stays, so that the
    // maker can remove it.
    const std::string words = target.placed.empty()
                                  ? QueltLoc::Get("items.hunt.find.tagWords", {target.Count(), target.tag})
                              : item ? item->Name()
                                     : QueltLoc::Get("items.hunt.find.gone");
    Box& card = CreatorUI::Card(page, "Target", ColorRole::SurfaceSunken, 10, 6, 0);
    Box& row = CreatorUI::Row(card, "Row", 8, 32);
    CreatorUI::Icon(row, target.placed.empty() ? "search" : "view_in_ar", 18);
    Label& label = CreatorUI::Words(row, words, TextRole::BodySmall);
    label.SetWrap(false).SetOverflow(Overflow::Ellipsis);
    Factory::FillWidth(label);
    CreatorUI::IconButton(row, "Remove", "close", "items.hunt.find.remove.tip",
                          {this,
                           [this, i] {
                             Change([&](HuntBlock& changed) {  // another device may have taken one out
                               if (i < changed.find.size())
                                 changed.find.erase(changed.find.begin() + static_cast<ptrdiff_t>(i));
                             });
                           }},
                          ControlSize::Small);
    // A placed item is a single thing, so only a tag gets a row for how many, from 1 to 50.
    if (!target.placed.empty()) continue;
    const auto setCount = [this, i](int count) {
      Change([&](HuntBlock& changed) {
        // The list may have become shorter since the page was drawn, so the index is checked
        // against the block that is being changed.
        if (i < changed.find.size()) changed.find[i].count = count;
      });
    };
    FormRows(card, LabelWidth).Count("items.hunt.find.count", target.Count(), 1, 50, {this, setCount});
  }
}

void HuntTab::AddPicker(Node& page) {
  const HuntBlock& block = feature()->block();
  // Both lists run side by side: entry 0 is the prompt with an empty target, and each line added
  // to one needs its partner in the other. With two items and one tag there are four entries, and
  // choosing 3 gives the tag.
  std::vector<std::string> words{QueltLoc::Get("items.hunt.find.add")};
  std::vector<HuntTarget> targets(1);
  for (const QueltItem* item : QueltItem::Present()) {
    // Items that the hunt asks for already aren't offered again.
    if (std::ranges::count(block.find, item->Id(), &HuntTarget::placed)) continue;
    words.push_back(item->Name());
    targets.push_back({.placed = item->Id()});
  }
  for (const std::string& tag : QueltItems::AllTags()) {
    // A second one would count the same things again.
    if (std::ranges::any_of(block.find, [&](auto& one) { return Text::EqualIgnoringCase(one.tag, tag); })) continue;
    words.push_back(QueltLoc::Get("items.hunt.find.anyTag", {tag}));
    HuntTarget any{.tag = tag, .count = Usual};
    // Starts with a number that can be reached: 2 to be found gives 2, and 5 gives 3. With none
    // around it is still 1, so the target asks for something.
    any.count = std::clamp(feature()->CanFind(any), 1, Usual);
    targets.push_back(any);
  }
  // Only the prompt is in the list, so there is nothing to choose from. An empty hunt then offers
  // to make an item out of an object; one that has targets already shows no picker.
  if (words.size() == 1 && block.find.empty()) {
    CreatorUI::Button(page, "items.hunt.find.new", ButtonVariant::Secondary, "colorize",
                      Action<>([hunt = Ref(*feature())] { FindObject(hunt); }), ControlSize::Small);
  } else if (words.size() > 1) {
    // The targets are copied into the action, which runs after this method has returned. Choice 0
    // is the prompt and changes nothing.
    CreatorUI::Dropdown(page, words, 0, {this, [this, targets](int chosen) {
                                           if (chosen)
                                             Change([&](HuntBlock& changed) {
                                               changed.find.push_back(targets[static_cast<size_t>(chosen)]);
                                             });
                                         }});
  }
}

void HuntTab::AddRules(Node& page) {
  const HuntBlock& block = feature()->block();
  const FormRows rows(page, LabelWidth);
  // Makes the action for a field that holds a word. The field is passed as a pointer to a member,
  // so one helper serves both scope and starts.
  const auto word = [this](std::string HuntBlock::* field) {
    return Action<const std::string&>(
        this, [this, field](const std::string& value) { Change([&](HuntBlock& changed) { changed.*field = value; }); });
  };
  rows.Word("items.hunt.scope", HuntBlock::Scopes, block.scope, word(&HuntBlock::scope));
  // Several people or teams need the same things here, and some can be taken only once, so the
  // maker gets a hint.
  if (!feature()->OnlyOnce().empty()) CreatorUI::Hint(page, "items.hunt.single.hint");
  rows.Word("items.hunt.means", HuntBlock::Means, block.means, {this, [this](const std::string& means) {
                                                                  Change([&](HuntBlock& changed) {
                                                                    changed.means = means;
                                                                    // The first spot is filled in along with the means,
                                                                    // so that a drop hunt has a place to go without
                                                                    // another step. A spot chosen before is kept, also
                                                                    // when the means changes back and forth.
                                                                    const auto& spots = QueltDropSpot::Present();
                                                                    if (changed.spot.empty() && !spots.empty())
                                                                      changed.spot = spots.front()->Id();
                                                                  });
                                                                }});
  if (block.means == HuntBlock::Drop) {
    FormRows::Choices spots;
    for (const QueltDropSpot* spot : QueltDropSpot::Present()) spots.emplace_back(spot->Id(), spot->Name());
    // With no spot in the room there is nothing to choose, so the row has a button that turns an
    // object into one.
    if (spots.empty()) {
      CreatorUI::Button(CreatorUI::LabelledRow(page, "items.hunt.spot", LabelWidth, "items.hunt.spot.tip"),
                        "items.hunt.spot.new", ButtonVariant::Secondary, "add",
                        Action<>([hunt = Ref(*feature())] { NewSpot(hunt); }), ControlSize::Small);
    } else {
      rows.Choose("items.hunt.spot", spots, feature()->Spot(),
                  {this, [this](const std::string& id) { Change([&](HuntBlock& changed) { changed.spot = id; }); }});
    }
  }
  CreatorUI::SwitchRow(page, "items.hunt.marks", "items.hunt.marks.hint", block.marks,
                       {this, [this](bool on) { Change([&](HuntBlock& changed) { changed.marks = on; }); }});
  rows.Pick("items.hunt.hints", {QueltLoc::Get("items.hunt.hints.never"), QueltLoc::Get("items.hunt.hints.after")},
            block.hintAfter > 0,
            {this, [this](int chosen) {
               // Zero stands for never. Switching hints on raises 0 to 30 seconds, which is the
               // 0.5 minutes that the number row starts at; a longer time that is already set
               // stays, so 120 remains 120.
               Change([&](HuntBlock& changed) { changed.hintAfter = chosen ? std::max(changed.hintAfter, 30.f) : 0; });
             }});
  // Kept in seconds but shown in minutes: 90 appears as 1.5, and typing 2 stores 120.
  if (block.hintAfter > 0)
    rows.Number(
        "items.hunt.hints.minutes", block.hintAfter / 60, 0.5f, 60,
        {this, [this](float minutes) { Change([&](HuntBlock& changed) { changed.hintAfter = minutes * 60; }); }},
        "items.hunt.minutes", "items.hunt.hints.tip");
  rows.Word("items.hunt.starts", {HuntBlock::StartsRoom, HuntBlock::StartsScript}, block.starts,
            word(&HuntBlock::starts));
}

// ---- all of them

void QueltHuntsPanel::BuildFoot(Node& card) {
  // Nobody waits for the new hunt: the task is let go, and its outcome is told by the messages
  // given to NewThing::Place.
  CreatorUI::Button(card, "items.hunt.add", ButtonVariant::Ghost, "add", Action<>([] { AddHunt().Forget(); }),
                    ControlSize::Small, "items.hunt.add.tip");
}

std::vector<CreatorPanel::Entry> QueltHuntsPanel::Entries() {
  std::vector<Entry> entries;
  for (QueltHunt* hunt : QueltHunt::Present()) {
    RuntimeMadeObject& element = hunt->element();
    // The number of things is passed twice: first to choose between singular and plural, then to
    // be put into the words. A row counts as chosen when the inspector has this very object,
    // compared by address.
    entries.push_back({.name = hunt->Name(),
                       .about = QueltLoc::Plural("items.hunt.panel.things", hunt->Total(), {hunt->Total()}),
                       .colour = CreatorUI::C(ColorRole::Accent),
                       .chosen = QueltInspectorTabs::Selected() == &element,
                       .press = {&element, [&element] { (*CreatorEdit::choose)(element, true); }}});
  }
  return entries;
}

Task<> QueltHuntsPanel::AddHunt() {
  // The place is settled before the wait, so it is the one that was free when the button was
  // pressed.
  const CreatorEdit::Spot spot = RoomyFloor::NewSpot();
  HuntBlock block;
  // One number serves both the name for makers and the title for players, so the two match. The
  // title is written in every language at once, while the name is only in the current one.
  const int number = NewNumber("items.hunt.defaultName", QueltHunt::Present(), &QueltHunt::Name);
  block.name = QueltLoc::Get("items.hunt.defaultName", {number});
  block.title = UI::InEveryLanguage("items.hunt.defaultName", {number});
  // The block is a local of the coroutine and lives on in its frame during the wait, so passing
  // its name next to it is fine.
  co_await NewThing::Place<QueltHunt>(block, block.name, spot, {"items.hunt.added", "items.hunt.createFailed"});
}

}  // namespace Quelt::Creator
