/*
 * Gives creators the page on which a gate is set up, and the ways to get a gate in the first
 * place: Register hooks a role, list rows, buttons and a toolbox tile into panels that belong to
 * others. Objects of the space become doors through MakeDoor, while the drawn kinds go from
 * NewBlock through PlaceFor to Place. Show then lays out the rows that fit the kind, with the Add
 * methods below it. Settings are changed by handing Edit a small function that alters the block,
 * and where an answer decides which rows exist or what they show, Edit is also told to rebuild the
 * page.
 */
#include "app/activity/gates/GateTab.h"

#include "app/activity/items/QueltItem.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/zones/QueltZonesPanel.h"
#include "app/blocks/workspace/picking/ObjectRolePicker.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/AddsMore.h"
#include "app/interface/panels/BelowField.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/EndRow.h"
#include "app/interface/panels/FieldName.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/KeepsName.h"
#include "app/making/panels/LanguageRow.h"
#include "app/making/panels/NewNumber.h"
#include "app/making/panels/NewThing.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/making/panels/TranslationHint.h"
#include "app/making/toolbox/RoomyFloor.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/space/models/MovingPart.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

// LongestWait is the upper end of the closing field; UsualWait is what a gate gets that closed
// never and now shall close by itself.
constexpr float LongestWait = 3600, UsualWait = 5;  // seconds

// Makes a picked object a door by writing a fresh block with the object's name to it. The way of
// opening is set to SwingIn only where AnyBelow finds moving parts; otherwise the block's own
// default stays. The record is written before done is called, so whoever waits for it finds the
// gate's record in place.
void MakeDoor(RuntimeMadeObject& object, const ObjectRole::Done& done) {
  GateBlock block;
  block.name = object.myName;
  if (MovingPart::AnyBelow(object.node())) block.opens.by = GateOpens::SwingIn;
  QueltRecords::Write(object, QueltGate::Kind, Record::ToTree(block, Record::Blocks));
  QueltToasts::ShowKey("gates.made", ToastKind::Success);
  done(true);
}

// "Turnstile 2" doesn't say "turnstile" again: lists have little room.
std::string About(const QueltGate& gate) {
  // Case doesn't matter, so a gate called "north turnstile" shows its state alone, while one
  // called "North" shows "turnstile · " and then the state. The kind is compared in the language
  // of the interface, not by its stored value.
  const std::string kind = QueltLoc::Get("gates.kind." + gate.block().kind), state = gate.StateWords();
  return Text::ContainsIgnoringCase(gate.Name(), kind) ? state : Text::Lower(kind) + " · " + state;
}

// Appends to a list that the zones panel owns, so what is already in there must stay.
void ListGates(std::vector<CreatorPanel::Entry>& entries) {
  const RuntimeMadeObject* selected = QueltInspectorTabs::Selected();
  for (QueltGate* gate : QueltGate::Present()) {
    RuntimeMadeObject& element = gate->element();
    entries.push_back({.name = gate->Name(),
                       .about = About(*gate),
                       .colour = QueltGate::Yellow,
                       .chosen = selected == &element,
                       .press = {&element, [&element] {
                                   (*CreatorEdit::choose)(element, true);
                                   // The object is chosen first, since the tab that opens is about
                                   // the selected object.
                                   QueltInspectorTabs::Open(QueltGate::Kind);
                                 }}});
  }
}

// The maker points at an object: it becomes an item, and that opens the door.
void NewKey(const Ref<QueltGate>& gate) {
  // The pick comes back later, when the gate may be gone, so the Ref is tested again then. What
  // the block keeps is the item's type and not the object, so another item of the same type counts
  // as the key too.
  ObjectRolePicker::Ask(QueltItem::Kind, "gates.key.pick", Action<RuntimeMadeObject&>([gate](RuntimeMadeObject& made) {
                          const auto* item = made.node().Get<QueltItem>();
                          if (!gate || !item) return;
                          QueltRecords::Change(*gate, [&](GateBlock& block) { block.key = item->block().type; });
                        }));
}

// The block a new gate of this kind begins with. A turnstile must start open, because people are
// let in one by one only while it is open. Kinds not named here keep the size that GateBlock
// itself gives them.
GateBlock NewBlock(const char* kind) {
  GateBlock block;
  block.kind = kind;
  if (block.kind == GateBlock::Turnstile) {
    block.starts = GateBlock::Open;
    block.SetSize(1, 1);
  } else if (block.kind == GateBlock::Wall) {
    block.SetSize(3, 2.5f);
  }
  return block;
}

// The room to look for is measured on the same block that Place will write, read back through
// Width and Height so that limits set by SetSize count. A wall 3 wide and 2.5 high asks for 3.4 by
// 2.5, and 0.4 deep; a turnstile needs a depth of 1 for its arms.
CreatorEdit::Spot PlaceFor(const char* kind) {
  constexpr float Post = 0.4f, Arms = 1;  // metres: one at each end, with the shadow at its foot
  const GateBlock block = NewBlock(kind);
  return RoomyFloor::NewSpot({block.Width() + Post, block.Height(), block.kind == GateBlock::Turnstile ? Arms : Post});
}

// Doors aren't drawn: an object of the space becomes one.
void AddGateButtons(Node& card) {
  const auto add = [](Node& row, const std::string& kind, const Action<>& press) {
    AddsMore::Way(row, "gates.add." + kind, press);
  };
  Box* row = nullptr;
  // Runs one further than Drawn, because place 0 is the door and Drawn[i - 1] belongs to place i.
  // A new row begins at each even place: with three drawn kinds, 0 and 1 share the first row, 2
  // and 3 the second.
  for (size_t i = 0; i <= GateBlock::Drawn.size(); ++i) {
    if (i % 2 == 0) row = &AddsMore::Row(card, "AddGates");
    if (i == 0) {
      add(*row, GateBlock::Door, Action<>([] { ObjectRolePicker::Ask(QueltGate::Kind, "gates.pick"); }));
      continue;
    }
    const char* kind = GateBlock::Drawn[i - 1];
    // The spot is sought when the button is pressed and not when it is made, so it fits how things
    // stand by then. Nobody waits for the task, hence Forget.
    add(*row, kind, Action<>([kind] { GateTab::Place(kind, PlaceFor(kind)).Forget(); }));
  }
}

}  // namespace

void GateTab::Register() {
  QueltInspectorTabs::Register<GateTab>();
  // The role and the tab share QueltGate::Kind as their id, which is how the role leads to this
  // page. Change one and the other must follow.
  QueltObjectRoles::Register({.id = QueltGate::Kind,
                              .icon = "door_front",
                              .titleKey = "roles.gate",
                              .lineKey = "roles.gate.line",
                              .tabId = QueltGate::Kind,
                              .order = 40,
                              .keywordsKey = "roles.gate.words",
                              .can = &QueltRecords::CanBecomeFixed,
                              .make = &MakeDoor});
  QueltZonesPanel::MoreRows->Listen(Action<std::vector<CreatorPanel::Entry>&>(&ListGates));
  QueltZonesPanel::MoreButtons->Listen(Action<Node&>(&AddGateButtons));
  // Both functions name the same kind, so that the room sought is that of the barrier which is
  // then placed.
  ToolboxTiles::Add({.id = "barrier",
                     .icon = "block",
                     .key = "gates.kind.barrier",
                     .place = [](CreatorEdit::Spot spot) { return Place(GateBlock::Barrier, spot); },
                     .where = [] { return PlaceFor(GateBlock::Barrier); }});
}

// False for an object without a gate as well, so callers may ask about anything that is selected.
bool GateTab::IsDrawn(const RuntimeMadeObject& object) {
  const auto* gate = object.node().Get<QueltGate>();
  return gate && !gate->HasOwnLook();
}

// Writes a new gate of this kind at the spot. Only gates of the same kind are handed to NewName,
// so the name of a new wall doesn't depend on how many barriers there are. The name goes into the
// block and to NewThing, so both start out alike.
Task<Ref<RuntimeMadeObject>> GateTab::Place(const char* kind, CreatorEdit::Spot spot) {
  GateBlock block = NewBlock(kind);
  std::vector<QueltGate*> same = QueltGate::Present();
  std::erase_if(same, [&](const QueltGate* one) { return one->block().kind != kind; });
  const std::string key = std::string("gates.defaultName.") + kind;
  block.name = NewName(key, same, &QueltGate::Name);
  return NewThing::Place<QueltGate>(block, *block.name, spot, {"gates.added", "zones.createFailed"});
}

// ---- the page

template <class F>
void GateTab::AddChoice(Node& page, const char* key, const std::vector<std::string>& values, const std::string& now,
                        F set, bool rebuild, const char* texts) {
  // A row with one choice among fixed values; set puts the chosen one into the block. Pass rebuild
  // where the choice changes which other rows there are, as with the way a door opens. Without it
  // the page stays as it stands, which suits choices that no other row depends on.
  FormRows(page, InspectorTab::LabelWidth)
      .Word(key, values, now,
            {this, [this, set, rebuild](
                       const std::string& value) { Edit([&](GateBlock& block) { set(block, value); }, rebuild); }},
            texts);
}

void GateTab::Show(Node& page, QueltGate& gate) {
  // Set only once, so the language chosen for the message survives a rebuild of the page.
  if (language_.empty()) language_ = QueltLoc::Language();
  // A copy, so the whole page is laid out from one state of the gate.
  const GateBlock block = gate.block();
  const bool drawn = !gate.HasOwnLook();
  Node& head = NameHead::Add(page, "gates.kind.gate", QueltGate::Yellow);
  TextField& named = CreatorUI::Field(head, "gates.namePlaceholder", gate.Name(),
                                      {this, [this, drawn](const std::string& typed) {
                                         // Spaces alone, or the name it has already, change
                                         // nothing. A gate on an object with its own look also
                                         // keeps the name in its block, as MakeDoor wrote it; a
                                         // drawn one is only renamed as an object.
                                         const std::string name = Text::Trim(typed);
                                         if (!feature() || name.empty() || name == feature()->Name()) return;
                                         if (!drawn) Edit([&](GateBlock& now) { now.name = name; });
                                         QueltRecords::Rename(feature()->element(), name);
                                       }});
  // Asks for the name anew each time instead of holding the one from when the page was made, which
  // a rename would leave behind.
  KeepsName(named, [this] { return feature() ? feature()->Name() : ""; });
  // Things with a look of their own stay what they are: doors, or a turnstile beside them.
  const std::vector<std::string> kinds =
      drawn ? std::vector<std::string>(GateBlock::Drawn.begin(), GateBlock::Drawn.end())
            : std::vector<std::string>{GateBlock::Door, GateBlock::Turnstile};
  std::vector<std::string> keys;
  for (const std::string& kind : kinds) keys.push_back("gates.kind." + kind);
  CreatorUI::Choice(page, "Kind", {keys.begin(), keys.end()}, CreatorLists::PlaceIn(kinds, block.kind),
                    {this, [this, kinds](int at) {
                       // The list is captured along with the function, so the place that comes
                       // back is looked up in the very list the choices were made from. Drawn
                       // gates and others have different lists: place 0 is a door in one and the
                       // first drawn kind in the other.
                       const std::string& kind = kinds[static_cast<size_t>(at)];
                       if (!feature() || feature()->block().kind == kind) return;
                       Edit(
                           [&](GateBlock& now) {
                             // A turnstile asks to let people in only while it is open, so one
                             // that became a turnstile while closed would admit nobody.
                             now.kind = kind;
                             if (kind == GateBlock::Turnstile) now.starts = GateBlock::Open;
                           },
                           true);
                     }});
  CreatorUI::Hint(page, "gates.kind." + block.kind + ".hint");
  // A turnstile beside an object still needs a width, since the passage people step into is
  // measured from it.
  if (drawn || block.kind == GateBlock::Turnstile) AddSizes(page);
  AddOpening(page);
  // KeyFor gives a turnstile no key, so a key row would have no effect there.
  if (block.kind != GateBlock::Turnstile) AddKey(page);
  Factory::Divider(page);
  AddMessage(page);
  AddChoice(
      page, "gates.admins", {GateBlock::Pass, GateBlock::Same}, block.admins,
      [](GateBlock& now, const std::string& value) { now.admins = value; }, false, "zones.admins");
  if (block.kind == GateBlock::Door || block.kind == GateBlock::Barrier) AddTry(page);
  AddMore(page);
  // Only an object with its own look can stop being a gate and still be something to see, so the
  // button to take the gate off is left out for drawn ones.
  if (drawn) return;
  EndRow(page, "gates.remove", "delete",
         {this,
          [this] {
            if (!feature()) return;
            feature()->Remove();
            QueltToasts::ShowKey("gates.removed");
          }},
         "gates.remove.tip");
}

void GateTab::AddSizes(Node& page) {
  const GateBlock& block = feature()->block();
  Box& row = CreatorUI::Row(page, "Sizes", 8, 58);
  row.node().Get<RowLayout>()->SetExpand(true, false);
  const auto add = [&](const char* key, float value, auto set) {
    FormRows::Cell(row, key, value, {this, [this, set](float metres) {
                                       // The page says what counts, where more was typed than there may be.
                                       Edit([&](GateBlock& now) { set(now, metres); }, true);
                                     }});
  };
  // SetSize wants both measures, so each field passes the other one on as the block has it at that
  // moment, not as it was when the page was made. Typing 4 as the width of a gate 3 by 2.5 calls
  // SetSize(4, 2.5).
  add("gates.size.width", block.Width(), [](GateBlock& now, float metres) { now.SetSize(metres, now.Height()); });
  if (block.kind != GateBlock::Turnstile)
    add("gates.size.height", block.Height(), [](GateBlock& now, float metres) { now.SetSize(now.Width(), metres); });
}

void GateTab::AddOpening(Node& page) {
  const GateBlock& block = feature()->block();
  // Decides the words of the starting state and whether characters are offered at all; the stored
  // values are the same for both.
  const bool turnstile = block.kind == GateBlock::Turnstile;
  if (block.kind == GateBlock::Door) {
    // Rebuilds, because the row for the hinge below exists only for the two ways that swing.
    AddChoice(
        page, "gates.opens", {GateOpens::All.begin(), GateOpens::All.end()}, block.opens.by,
        [](GateBlock& now, const std::string& value) { now.opens.by = value; }, true);
    if (block.opens.by == GateOpens::SwingIn || block.opens.by == GateOpens::SwingOut)
      AddChoice(page, "gates.hinge", {GateOpens::HingeLeft, GateOpens::HingeRight}, block.opens.hinge,
                [](GateBlock& now, const std::string& value) { now.opens.hinge = value; });
  }
  AddChoice(page, turnstile ? "gates.starts.turnstile" : "gates.starts", {GateBlock::Closed, GateBlock::Open},
            block.starts, [](GateBlock& now, const std::string& value) { now.starts = value; });
  // Turnstiles and walls are left out because CharacterComes answers no for them, whatever the
  // block says.
  if (!turnstile && block.kind != GateBlock::Wall)
    CreatorUI::SwitchRow(page, "gates.forCharacters", "gates.forCharacters.hint", block.forCharacters,
                         {this, [this](bool on) { Edit([&](GateBlock& now) { now.forCharacters = on; }); }});
}

// The rarer settings, folded away. A wall has no sound, and a turnstile ends with rules of its own
// in place of closing after a time, so the order of the early returns decides who sees what.
void GateTab::AddMore(Node& page) {
  const GateBlock block = feature()->block();
  Box& fold = CreatorUI::Foldout(page, "gates", "gates.more", 8);
  if (block.kind != GateBlock::Wall) {
    Box& row = CreatorUI::LabelledRow(fold, "gates.sound", InspectorTab::LabelWidth, "gates.sound.tip");
    // Without a title the link itself is shown, so that a sound which is set never looks like
    // none.
    Label& name =
        CreatorUI::Words(row, block.sound ? block.soundName.value_or(*block.sound) : QueltLoc::Get("gates.sound.none"));
    // Titles are not written by the interface, so tags in them are shown as they are. A long one
    // is cut with dots on its single line, and the minimum width of 0 lets it shrink before the
    // buttons do.
    name.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
    Factory::Size(name, -1, 24, 1).SetMinWidth(0);
    // Link and title change in one edit, so a title can't stay behind when its sound is replaced
    // or cleared.
    const auto set = [this](std::optional<std::string> link, std::optional<std::string> title) {
      Edit(
          [&](GateBlock& now) {
            now.sound = link;
            now.soundName = title;
          },
          true);
    };
    CreatorUI::Button(
        row, "zones.ambient.change", ButtonVariant::Secondary, "music_note",
        {this,
         [this, set] {
           // Picking takes a while, and the page may show another gate by then. The gate from the
           // moment of the press is kept and compared, or the sound would land on the wrong one.
           CreatorMediaPicker::PickAmbient(
               {feature(), [this, set, gate = feature()](const std::string& link, const std::string& title) {
                  if (gate == feature()) set(link, title.empty() ? std::nullopt : std::optional(title));
                }});
         }},
        ControlSize::Small, "zones.ambient.change.tip");
    if (block.sound)
      CreatorUI::IconButton(row, "ClearSound", "close", "gates.sound.clear",
                            {this, [set] { set(std::nullopt, std::nullopt); }}, ControlSize::Small);
  }
  if (block.kind == GateBlock::Turnstile) return AddTurnstile(fold);
  // "never" and "timed" are words of this page alone: the block stores only seconds, and 0 means
  // never.
  AddChoice(
      fold, "gates.closeAfter", {"never", "timed"}, block.closeAfter > 0 ? "timed" : "never",
      [](GateBlock& now, const std::string& value) {
        // From 0 the time becomes 5 seconds, while a gate that already waits 30 keeps its 30.
        now.closeAfter = value == "timed" ? std::max(now.closeAfter, UsualWait) : 0;
      },
      true);
  // Without a time there is no number to ask for; the rebuild after the choice above brings the
  // field in.
  if (block.closeAfter <= 0) return;
  FormRows(fold, InspectorTab::LabelWidth)
      .Number("gates.closeAfter.after", block.closeAfter, 1, LongestWait,
              {this,
               [this](float seconds) {
                 // Kept to tenths of a second: 7.46 becomes 74.6, then 75, and is stored as 7.5.
                 Edit([&](GateBlock& now) { now.closeAfter = Numbers::Round(seconds * 10) / 10; });
               }},
              "gates.seconds", "gates.closeAfter.tip");
}

void GateTab::AddTurnstile(Node& page) {
  // These rules count only while the gate is a turnstile, but live in the block of any kind.
  const TurnstileRules& rules = feature()->block().turnstile;
  CreatorUI::SwitchRow(page, "gates.turnstile.oneAtATime", "gates.turnstile.oneAtATime.hint", rules.oneAtATime,
                       {this, [this](bool on) { Edit([&](GateBlock& now) { now.turnstile.oneAtATime = on; }); }});
  AddChoice(page, "gates.turnstile.direction", {TurnstileRules::OneWay, TurnstileRules::BothWays}, rules.direction,
            [](GateBlock& now, const std::string& value) { now.turnstile.direction = value; });
  // A limit of 0 means none and is shown as an empty field, so that the placeholder can say so.
  CreatorUI::Field(
      CreatorUI::LabelledRow(page, "gates.turnstile.limit", InspectorTab::LabelWidth, "gates.turnstile.limit.tip"),
      "gates.turnstile.limit.none", rules.closeAfterCount > 0 ? std::to_string(rules.closeAfterCount) : "",
      {this,
       [this](const std::string& typed) {
         // Whole numbers from 0 to 100000 are kept: 250000 typed is stored as 100000, and the
         // rebuild puts that into the field so the creator sees what counts.
         const int most = std::clamp(Numbers::RoundToInt(UI::QueltNumbers::Parse(typed)), 0, 100000);
         Edit([&](GateBlock& now) { now.turnstile.closeAfterCount = most; }, true);
       }},
      -1, true, 36);
}

void GateTab::AddKey(Node& page) {
  const GateBlock& block = feature()->block();
  // Here an empty text stands for no key, as the first offer in the list does.
  const std::string now = block.key.value_or("");
  Box& row = CreatorUI::LabelledRow(page, "gates.key", InspectorTab::LabelWidth, "gates.key.tip");
  CreatorLists::Dropdown(row, QueltItems::Offer("gates.key.none", now), now, {this, [this](const std::string& key) {
                                                                                Edit(
                                                                                    [&](GateBlock& changed) {
                                                                                      // Cleared first, so that no key is stored as a
                                                                                      // missing value and not as an empty text. The
                                                                                      // rebuild then swaps the two rows below.
                                                                                      changed.key.reset();
                                                                                      if (!key.empty())
                                                                                        changed.key = key;
                                                                                    },
                                                                                    true);
                                                                              }});
  // Making a new key is offered only while there is none. The button holds the gate itself and not
  // this tab, because picking goes on outside the page.
  if (now.empty())
    CreatorUI::Button(BelowField(row), "gates.key.new", ButtonVariant::Secondary, "add",
                      Action<>([gate = Ref(*feature())] { NewKey(gate); }), ControlSize::Small);
  if (!now.empty())
    CreatorUI::SwitchRow(page, "gates.key.useUp", "gates.key.useUp.hint", block.useKey,
                         {this, [this](bool on) { Edit([&](GateBlock& changed) { changed.useKey = on; }); }});
}

void GateTab::AddMessage(Node& page) {
  // The page is rebuilt so that the field shows the text of the language just chosen; language_
  // has to be set before that, since Show reads it.
  LanguageRow::Named(page, "gates.message", language_, {this, [this](const std::string& code) {
                                                          language_ = code;
                                                          QueltInspectorTabs::Rebuild(Id());
                                                        }});
  TranslationHint::Add(CreatorUI::Field(page, "gates.message.placeholder", feature()->block().message.In(language_),
                                        {this,
                                         [this, language = language_](const std::string& typed) {
                                           // The language is the one the field was made for, not
                                           // language_ as it may be by now, so text typed just
                                           // before a switch isn't stored under the other
                                           // language. Trimming comes before cutting, so spaces at
                                           // the front don't use up the length allowed.
                                           Edit([&](GateBlock& now) {
                                             now.message.Set(language,
                                                             Text::Cut(Text::Trim(typed), GateBlock::MessageLength));
                                           });
                                         }}),
                       feature()->block().message, language_)
      .limit = GateBlock::MessageLength;
}

void GateTab::AddTry(Node& page) {
  Box& row = CreatorUI::Row(page, "Try", 8, 40);
  Factory::Size(FieldName(row, "gates.try"), 90, 28);
  // The buttons are tied to the gate and not to the tab, and go to Preview without an edit of the
  // block. While editing, a gate shows itself closed unless a preview says otherwise.
  const auto add = [&](const char* key, const char* icon, bool open) {
    CreatorUI::Button(row, key, ButtonVariant::Secondary, icon,
                      {feature(), [gate = feature(), open] { gate->Preview(open); }}, ControlSize::Small,
                      "gates.try.tip");
  };
  add("gates.try.open", "door_open", true);
  add("gates.try.close", "door_front", false);
}

}  // namespace Quelt::Creator
