/*
 * Builds the inspector page on which a creator sets up a drop spot, and registers the role that
 * turns a thing or a character into one. Show lays the page out from the current block, and the
 * settings controls write back through Change, which looks the feature up anew at that moment.
 * Said puts into words what the page depends on beyond its record, such as the chosen language and
 * the names of items. That language, kept in language_, decides which translation of the message
 * is shown and written.
 */
#include "app/activity/spots/DropSpotTab.h"

#include "app/activity/items/QueltItems.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/FieldName.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/KeepsName.h"
#include "app/making/panels/LanguageRow.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/making/panels/TranslationHint.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts, UI::ToastKind;

namespace {

constexpr float SpotLabelWidth = 120;
constexpr size_t LongestSpotName = 40, LongestHint = 120;

bool IsCharacter(const RuntimeMadeObject& object) { return QueltRecords::Read(object, "character").has_value(); }

// A character may become a spot whatever else it is. Other objects have to be things, and must not
// be items themselves.
bool CanBe(const RuntimeMadeObject& object) {
  if (IsCharacter(object)) return true;
  return QueltObjectRoles::IsThing(object) && !QueltRecords::Read(object, QueltItem::Kind);
}

void MakeSpot(RuntimeMadeObject& object, const ObjectRole::Done& done) {
  // The name is cut to the same length that the field on the page allows, so a spot starts with a
  // name that could also have been typed there.
  DropSpotBlock block{.name = Text::Cut(object.myName, LongestSpotName)};
  if (IsCharacter(object)) {
    // AddMore offers no arrangement for a character, so it is settled here. Holding 0 means no
    // limit, as everything below 1 does.
    block.arrange = "free";
    block.holds = 0;
  }
  QueltRecords::Write(object, QueltDropSpot::Kind, Record::ToTree(block, Record::Blocks));
  QueltToasts::ShowKey("items.spot.made", ToastKind::Success);
  done(true);
}

}  // namespace

void DropSpotTab::Register() {
  QueltInspectorTabs::Register<DropSpotTab>();
  // Gives back a function that chooses between two keys when it is asked, so one role can read
  // differently for a thing and for a character. It keeps bare pointers to the keys, which works
  // because they are literals that live as long as the program.
  const auto say = [](const char* thing, const char* character) {
    return [thing, character](const RuntimeMadeObject& object) {
      return QueltLoc::Get(IsCharacter(object) ? character : thing);
    };
  };
  QueltObjectRoles::Register({.id = QueltDropSpot::Kind,
                              .icon = "download",
                              .titleKey = "roles.dropSpot",
                              .lineKey = "roles.dropSpot.line",
                              .tabId = QueltDropSpot::Kind,
                              .order = 30,
                              .category = "game",
                              .keywordsKey = "roles.dropSpot.words",
                              .can = &CanBe,
                              .make = &MakeSpot,
                              .titleFor = say("roles.dropSpot", "roles.receives"),
                              .lineFor = say("roles.dropSpot.line", "roles.receives.line")});
}

// Items that one may choose are read later, and so are the names of those of others.
std::string DropSpotTab::Said(const RuntimeMadeObject& object) const {
  // The language is part of the text because choosing another one changes no record, and yet the
  // message field has to show other words.
  std::string said = FeatureTab::Said(object) + language_ + (QueltItems::Library().MineRead() ? "|read" : "");
  if (const auto* spot = object.node().Get<QueltDropSpot>()) {
    // Names are added, not ids: the id of an accepted type stays the same when its name becomes
    // known, and then the chips would keep their old words.
    for (const std::string& type : spot->block().accepts.types) said += "|" + QueltItems::NameOf(type);
  }
  return said;
}

template <class F>
void DropSpotTab::Change(F change) {
  // A control may still call when the feature is gone; then the edit is dropped.
  if (feature()) QueltRecords::Change(*feature(), change);
}

void DropSpotTab::Show(Node& page, QueltDropSpot& spot) {
  Node& head = NameHead::Add(page, "items.spot.kind", CreatorUI::C(ColorRole::Success));
  TextField& named = CreatorUI::Field(head, "items.spot.namePlaceholder", spot.Name(),
                                      {this, [this](const std::string& typed) {
                                         const std::string name = Text::Cut(Text::Trim(typed), LongestSpotName);
                                         // An empty or unchanged name writes nothing. Otherwise
                                         // both the block and the object itself take the new name,
                                         // so the two don't drift apart.
                                         if (!feature() || name.empty() || name == feature()->Name()) return;
                                         Change([&](DropSpotBlock& block) { block.name = name; });
                                         QueltRecords::Rename(feature()->element(), name);
                                       }});
  named.limit = LongestSpotName;
  KeepsName(named, [this] { return feature() ? feature()->Name() : ""; });
  AddAccepts(page);
  AddWrong(page);
  AddMore(CreatorUI::Foldout(page, "items.spot", "items.spot.more", 8));
  Factory::FillWidth(CreatorUI::Button(page, "items.spot.stop", ButtonVariant::Ghost, "delete",
                                       {this,
                                        [this] {
                                          if (!feature()) return;
                                          feature()->Remove();
                                          QueltToasts::ShowKey("items.spot.stopped");
                                        }},
                                       ControlSize::Small, "items.spot.stop.tip"));
}

void DropSpotTab::AddChip(Node& row, const std::string& words, Action<> remove) {
  // The whole chip is the button that removes it. Its words are set on the label afterwards
  // because they are finished text, not a key to look up.
  QueltButton& chip =
      CreatorUI::Button(row, "", ButtonVariant::Secondary, "", remove, ControlSize::Small, "items.spot.remove.tip");
  chip.label->SetText(words + "  ×");
}

void DropSpotTab::AddAccepts(Node& page) {
  const DropAccepts& accepts = feature()->block().accepts;
  FieldName(page, "items.spot.accepts");
  constexpr size_t Beside = 3;  // more would be too narrow for their names
  size_t count = 0;
  Box* row = nullptr;
  const auto next = [&]() -> Node& {
    // Opens a new row before the chips 0, 3, 6 and so on: after three chips count is 3, and 3 % 3
    // is 0. The first call therefore sets row before it is used.
    if (count++ % Beside == 0) row = &CreatorUI::Row(page, "Accepts", 6, 34);
    return row->node();
  };
  if (accepts.Anything()) {
    const Color success = CreatorUI::C(ColorRole::Success);
    CreatorUI::Pill(next(), QueltLoc::Get("items.spot.anything"), success.WithAlpha(0.16f), success,
                    TextRole::BodySmall);
  }
  for (const std::string& type : accepts.types) {
    // The action keeps its own copy of the type. The reference leads into the list from which this
    // very change erases, and the action runs long after the loop.
    AddChip(next(), QueltItems::NameOf(type),
            {this, [this, type] { Change([&](DropSpotBlock& block) { std::erase(block.accepts.types, type); }); }});
  }
  for (const std::string& tag : accepts.tags) {
    AddChip(next(), QueltLoc::Get("items.spot.tagChip", {tag}),
            {this, [this, tag] { Change([&](DropSpotBlock& block) { std::erase(block.accepts.tags, tag); }); }});
  }

  // Both lists run side by side, so each entry has to be added to both. The first is only the
  // prompt, and choosing it does nothing.
  std::vector<std::string> words{QueltLoc::Get("items.spot.addPick")}, values{""};
  for (const ItemDef& def : QueltItems::Here()) {
    if (std::ranges::count(accepts.types, def.id)) continue;
    words.push_back(def.Name());
    values.push_back(def.id);
  }
  // Where the tags begin. With two types on offer this is 3: the indices 1 and 2 are types, and
  // from 3 on they are tags. It has to be taken between the two loops.
  const size_t types = words.size();
  for (const std::string& tag : QueltItems::AllTags()) {
    // Tags are compared without regard to case, so a spot that accepts "Red" is not offered "red"
    // as well. Type ids above have to match exactly.
    if (std::ranges::any_of(accepts.tags, [&](auto& one) { return Text::EqualIgnoringCase(one, tag); })) continue;
    words.push_back(QueltLoc::Get("items.spot.tagChip", {tag}));
    values.push_back(tag);
  }
  // Only the prompt is left, so there is nothing to choose.
  if (words.size() < 2) return;
  // The action holds copies of the values and of the border between types and tags, since the
  // lists here end with this method.
  CreatorUI::Dropdown(page, words, 0,
                      {this, [this, values, types](int chosen) {
                         const auto index = static_cast<size_t>(chosen);
                         if (index == 0) return;
                         Change([&](DropSpotBlock& block) {
                           (index < types ? block.accepts.types : block.accepts.tags).push_back(values[index]);
                         });
                       }});
}

void DropSpotTab::AddWrong(Node& page) {
  const DropWrong& wrong = feature()->block().wrong;
  // The comparison serves as the index of the chosen word: false is 0 for refusing, true is 1 for
  // accepting. The action reads it the same way, so the order of the two words must not change
  // alone.
  FormRows(page, SpotLabelWidth)
      .Pick("items.spot.wrong.label",
            {QueltLoc::Get("items.spot.wrong.refuse"), QueltLoc::Get("items.spot.wrong.accept")},
            wrong.action == DropWrong::Accept, {this, [this](int chosen) {
                                                  Change([&](DropSpotBlock& block) {
                                                    block.wrong.action = chosen ? DropWrong::Accept : DropWrong::Refuse;
                                                  });
                                                }});
  LanguageRow::Named(page, "items.spot.message", language_,
                     {this, [this](const std::string& code) {
                        language_ = code;  // the page says something else now, and is built anew
                      }});
  TranslationHint::Add(CreatorUI::Field(page, "items.spot.message.placeholder", wrong.message.In(language_),
                                        {this,
                                         [this](const std::string& typed) {
                                           // Writes only the translation for the language chosen
                                           // at that moment; the text is trimmed first, so spaces
                                           // at the ends don't use up its length.
                                           Change([&](DropSpotBlock& block) {
                                             block.wrong.message.Set(language_,
                                                                     Text::Cut(Text::Trim(typed), LongestHint));
                                           });
                                         }}),
                       wrong.message, language_)
      .limit = LongestHint;
}

// Some rows depend on the values of others: the counts appear only where there is something to
// count, and the notice only with a goal.
void DropSpotTab::AddMore(Node& page) {
  const DropSpotBlock& block = feature()->block();
  const bool character = IsCharacter(feature()->element());
  const FormRows rows(page, SpotLabelWidth);
  // Makes an action that writes a number into the given member of the block; word does the same
  // for members that hold text. The action keeps the pointer to the member, not a reference into
  // the block.
  const auto set = [this](auto field) {
    return Action<int>(this,
                       [this, field](int value) { Change([&](DropSpotBlock& changed) { changed.*field = value; }); });
  };
  const auto word = [this](std::string DropSpotBlock::* field) {
    return Action<const std::string&>(this, [this, field](const std::string& value) {
      Change([&](DropSpotBlock& changed) { changed.*field = value; });
    });
  };
  rows.Pick("items.spot.holds",
            {QueltLoc::Get("items.spot.holds.one"), QueltLoc::Get("items.spot.holds.some"),
             QueltLoc::Get("items.spot.holds.any")},
            block.holds == 1  ? 0
            : block.holds < 1 ? 2
                              : 1,
            {this,
             [this](int chosen) {
               // "Some" needs at least 2, or the page would show "one" again. Coming from 1 or
               // from no limit it becomes 2, while 5 stays 5.
               Change([&](DropSpotBlock& changed) {
                 changed.holds = chosen == 0 ? 1 : chosen == 1 ? std::max(changed.holds, 2) : 0;
               });
             }});
  // Counting down to 1 is allowed: the choice above then reads "one", and this row is left out.
  if (block.holds > 1)
    rows.Count("items.spot.holds.count", block.holds, 1, 99, set(&DropSpotBlock::holds), "", "items.spot.holds.tip");
  if (!character)
    rows.Word("items.spot.arrange", DropSpotBlock::Arrangements, block.arrange, word(&DropSpotBlock::arrange));
  rows.Pick("items.spot.goal", {QueltLoc::Get("items.spot.goal.none"), QueltLoc::Get("items.spot.goal.some")},
            block.goal > 0, {this, [this](int chosen) {
                               // A new goal is as many as the spot holds, so 5 for one that holds
                               // 5, and 3 where there is no limit. A goal that is already set
                               // keeps its number.
                               Change([&](DropSpotBlock& changed) {
                                 if (!chosen)
                                   changed.goal = 0;
                                 else if (changed.goal < 1)
                                   changed.goal = changed.holds >= 1 ? changed.holds : 3;
                               });
                             }});
  if (block.goal > 0) {
    rows.Count("items.spot.goal.count", block.goal, 1, 99, set(&DropSpotBlock::goal), "", "items.spot.goal.tip");
    CreatorUI::SwitchRow(page, "items.spot.notice", "items.spot.notice.hint", block.notice,
                         {this, [this](bool on) { Change([&](DropSpotBlock& changed) { changed.notice = on; }); }});
  }

  // Gathers the number properties of the items here, each key once. If two items share a key, the
  // name from the first one is shown; a property without a name shows its key. The key is what
  // gets stored.
  FormRows::Choices totals{{"", QueltLoc::Get("items.spot.total.none")}};
  for (const ItemDef& def : QueltItems::Here()) {
    for (const ItemProperty& property : def.properties) {
      if (!property.IsNumber() || std::ranges::count(totals, property.key, &FormRows::Choices::value_type::first))
        continue;
      const std::string name = property.name.Get();
      totals.emplace_back(property.key, name.empty() ? property.key : name);
    }
  }
  rows.Choose("items.spot.total", totals, block.total, word(&DropSpotBlock::total));
  Factory::Divider(page);
  FormRows::WordButtons(page, "items.spot.contents", {DropSpotBlock::Shared, DropSpotBlock::Personal}, block.contents,
                        word(&DropSpotBlock::contents));
  rows.Word("items.spot.after", DropSpotBlock::Afters, block.after, word(&DropSpotBlock::after),
            character ? "items.spot.character" : "");
}

}  // namespace Quelt::Creator
