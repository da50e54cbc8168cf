/*
 * Builds the inspector page on which a made object is set up as something to use, and registers
 * that page together with the role that opens it. Show lays out the rows, and the block's kind
 * decides which sections follow: states, a code, a dial or a scope. Rows are filled from the block
 * as it stands, and their callbacks hand a small change to Edit, with true as second argument
 * where the page has to be built again afterwards. The state rows share states_, the names by
 * which a callback finds its state; the half typed code and the language being written outlast a
 * rebuild in members too.
 */
#include "app/activity/controls/ControlTab.h"

#include "app/activity/controls/OwnUse.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/EntryField.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/LanguageRow.h"
#include "app/making/panels/ObjectKind.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/making/panels/TranslationHint.h"
#include "app/space/surroundings/DayNightManager.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"
#include "engine/render/Light.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts, UI::ToastKind;

namespace {

// The width of the captions inside a state's card, where the rows have less room than on the page
// itself.
constexpr float StateLabels = 90;
constexpr int LabelLength = 30, MessageLength = 120, NameLength = 24;
constexpr size_t MostStates = 8;
// Stands for "no glow" among the swatches only. The block holds an empty optional instead, so this
// word has to be translated in both directions.
constexpr const char* NoGlow = "none";
const std::vector<std::string> Glows{NoGlow, "#34D399", "#FBBF24", "#F8717E", "#60A5FA", "#A78BFA"};

// The lists compare the present value with their entries as text, so a number must be written here
// just as the entry has it: 2.0 has to become "2" and 1.5 "1.5", or the present choice isn't found
// in its list.
std::string Written(float value) { return Numbers::Format(value, "0.##"); }

}  // namespace

// The role's tabId sends a maker to the tab with the id "use", so the two have to stay the same
// word.
void ControlTab::Register() {
  QueltInspectorTabs::Register<ControlTab>();
  QueltObjectRoles::Register({.id = QueltControl::Kind,
                              .icon = "touch_app",
                              .titleKey = "roles.control",
                              .lineKey = "roles.control.line",
                              .tabId = "use",
                              .order = 10,
                              .chipKey = "parts.chip.control",
                              .keywordsKey = "roles.control.words",
                              .used = true,
                              .can =
                                  [](const RuntimeMadeObject& object) {
                                    // An object that already has a use of its own is turned away,
                                    // so that it doesn't end up with two.
                                    return QueltObjectRoles::IsThing(object) && QueltRecords::CanBecomeFixed(object) &&
                                           !(*OwnUse::Has)(object.node());
                                  },
                              .make =
                                  [](RuntimeMadeObject& object, ObjectRole::Done done) {
                                    ControlBlock block;
                                    // Only the present language gets a text. Show recognises this
                                    // same default label later, in any translation, and takes it
                                    // away when the kind changes.
                                    block.label.Set(QueltLoc::Language(), QueltLoc::Get("objects.use.defaultLabel"));
                                    // The record has to be written before done is called, because
                                    // whoever waits for done may read the object at once.
                                    QueltRecords::Write(object, QueltControl::Kind,
                                                        Record::ToTree(block, Record::Blocks));
                                    QueltToasts::ShowKey("objects.use.made", ToastKind::Success);
                                    done(true);
                                  }});
}

// Gives the stored block as JSON text, and an empty string when the object has no such block.
std::string ControlTab::Said(const RuntimeMadeObject& object) const {
  const std::optional<Json> block = QueltRecords::Read(object, QueltControl::Kind);
  return block ? WriteJson(*block) : std::string();
}

// ---- rows

template <class F>
void ControlTab::AddList(Node& page, const char* key, float width, const Values& values, const std::string& now,
                         F set) {
  // `set` is copied into the callback, which outlives this call. The inner change only refers to
  // it and to the value, so it may be used while Edit runs but must not be kept for later.
  FormRows(page, width).Choose(key, values, now, {this, [this, set](const std::string& value) {
                                                    Edit([&](ControlBlock& block) { set(block, value); });
                                                  }});
}

// In the language that is being written; `of` finds them in the block.
template <class F>
void ControlTab::AddWords(Node& page, const char* placeholder, const LocText& words, int longest, F of) {
  // The language is copied when the field is built. If another one is chosen before this field
  // reports its text, the words still go to the language that the field was showing.
  TranslationHint::Add(CreatorUI::Field(page, placeholder, words.In(language_),
                                        {this,
                                         [this, of, longest, language = language_](const std::string& typed) {
                                           // Spaces at the ends go first, so they don't use up the
                                           // allowed length. `of` may give null, as it does for a
                                           // state that is gone, and then nothing is written.
                                           Edit([&](ControlBlock& block) {
                                             if (LocText* now = of(block))
                                               now->Set(language, Text::Cut(Text::Trim(typed), longest));
                                           });
                                         }}),
                       words, language_)
      .limit = longest;
}

template <class F>
void ControlTab::AddNumber(Node& row, const char* key, float value, F set) {
  // The third argument is the number as it stands in the block. `set` may store something other
  // than what was typed, which the rebuild then shows.
  FormRows::Cell(row, key, value, {this, [this, set](float number) {
                                     // The page says what counts, where less was typed than there may be.
                                     Edit([&](ControlBlock& block) { set(block, number); }, true);
                                   }});
}

// ---- the page

void ControlTab::Show(Node& page, QueltControl& control) {
  // Only an empty language is filled in, so the one chosen in the language row stays when the page
  // is rebuilt or another control is shown.
  if (language_.empty()) language_ = QueltLoc::Language();
  // A code that was half typed for another one stays unknown here.
  if (std::exchange(codeFor_, control.Id()) != control.Id()) code_.clear();
  const ControlBlock& block = control.block();
  // The names keep the order of ControlBlock::Kinds, because the grid answers with a position and
  // the callback uses it as an index into that same list.
  std::vector<std::string> kinds;
  for (const char* kind : ControlBlock::Kinds) kinds.push_back(std::string("objects.kind.") + kind);
  CreatorUI::ChoiceGrid(page, "Kind", {kinds.begin(), kinds.end()},
                        CreatorLists::PlaceIn(ControlBlock::Kinds, block.kind), 2,
                        {this, [this](int at) {
                           const char* chosen = ControlBlock::Kinds[static_cast<size_t>(at)];
                           // Choosing the present kind again changes nothing. The control may also
                           // have gone since the page was built, so it is asked for anew instead
                           // of being captured.
                           if (!feature() || feature()->block().kind == chosen) return;
                           Edit(
                               [&](ControlBlock& now) {
                                 now.kind = chosen;
                                 // Comes after the new kind is set, so that the states are checked
                                 // against that kind and not the former one.
                                 now.EnsureStates();
                                 // One presses a button. The others go by the name of their kind.
                                 if (QueltLoc::IsAnyTranslationOf("objects.use.defaultLabel", now.label.Get()))
                                   now.label = {};
                               },
                               true);
                         }});
  CreatorUI::Hint(page, "objects.kind." + block.kind + ".hint");
  // The word fields further down were built for one language, so a new choice needs a rebuild
  // before they show and write the other one.
  LanguageRow::Named(page, "objects.use.label", language_, {this, [this](const std::string& code) {
                                                              language_ = code;
                                                              QueltInspectorTabs::Rebuild(Id());
                                                            }});
  AddWords(page, "objects.use.label.placeholder", block.label, LabelLength,
           [](ControlBlock& now) { return &now.label; });
  if (block.HasStates()) AddStates(page);
  if (block.kind == ControlBlock::Keypad) AddKeypad(page);
  if (block.kind == ControlBlock::Dial) AddDial(page);
  // A keypad is left out here because AddKeypad has its own choice between the room and a person.
  if (block.kind != ControlBlock::Button && block.kind != ControlBlock::Keypad) {
    FormRows::WordButtons(page, "objects.scope", {ControlBlock::Shared, ControlBlock::Personal}, block.scope,
                          Sets(&ControlBlock::scope));
  }
  AddUse(page);
}

void ControlTab::AddUse(Node& page) {
  const ControlBlock& block = feature()->block();
  Factory::Divider(page);
  CreatorUI::Overline(page, "objects.use.how");
  // The entries are whole seconds written as text. A hold of 2 matches "2", while a stored 4 would
  // match none of them.
  Values holds{{"0", QueltLoc::Get("objects.use.hold.none")}};
  for (int seconds : {1, 2, 3, 5})
    holds.emplace_back(std::to_string(seconds), QueltLoc::Get("objects.use.hold.seconds", {seconds}));
  // Text that is no number counts as 0, which for the hold means none.
  const auto number = [](const std::string& value) { return Numbers::ParseFloat(value).value_or(0); };
  AddList(page, "objects.use.hold", InspectorTab::LabelWidth, holds, Written(block.use.hold),
          [number](ControlBlock& now, const std::string& value) { now.use.hold = number(value); });

  // The dropdown needs a plain string, so no item is an empty one here and becomes an empty
  // optional again when it is stored.
  const std::string item = block.use.item.value_or("");
  CreatorLists::Dropdown(
      CreatorUI::LabelledRow(page, "objects.use.item", InspectorTab::LabelWidth, "objects.use.item.tip"),
      QueltItems::Offer("objects.use.item.none", item), item,
      {this, [this](const std::string& value) {
         // Rebuilds, because the switch and the message below exist only while an item is chosen.
         // Taking the item away doesn't touch their values in this change.
         Edit([&](ControlBlock& now) { now.use.item = value.empty() ? std::nullopt : std::optional(value); }, true);
       }});
  if (!item.empty()) {
    CreatorUI::SwitchRow(page, "objects.use.useUp", "objects.use.useUp.hint", block.use.useUp,
                         {this, [this](bool on) { Edit([&](ControlBlock& now) { now.use.useUp = on; }); }});
    AddWords(page, "objects.use.message.placeholder", block.use.message, MessageLength,
             [](ControlBlock& now) { return &now.use.message; });
  }

  Values who{{ControlBlock::Everyone, QueltLoc::Get("objects.who.everyone")},
             {ControlBlock::Hosts, QueltLoc::Get("objects.who.hosts", {QueltPlayers::HostWord()})}};
  // The prefix keeps a role's id apart from the fixed choices: a role with the id "7" is stored as
  // "role:7". Whoever reads `who` has to expect it.
  for (const RoleDef& role : QueltPlayers::Setup().roles) who.emplace_back("role:" + role.id, role.Name());
  AddList(page, "objects.who", InspectorTab::LabelWidth, who, block.who,
          [](ControlBlock& now, const std::string& value) { now.who = value; });
  // Each distance is written twice: the value through Written, since it is parsed back and
  // compared, and the label through Say, since it is only read by people. Don't use one for the
  // other.
  Values reaches;
  for (float metres : {1.5f, 2.0f, 3.0f, 5.0f})
    reaches.emplace_back(Written(metres),
                         QueltLoc::Get("objects.reach.metres", {UI::QueltNumbers::Say(metres, "0.#")}));
  AddList(page, "objects.reach", InspectorTab::LabelWidth, reaches, Written(block.reach),
          [number](ControlBlock& now, const std::string& value) { now.reach = number(value); });

  // One helper serves both switches through a pointer to the member. The stored callback copies
  // that pointer, because this lambda and its arguments are gone when the switch is used.
  const auto feedback = [&](const char* key, const char* hint, bool ControlFeedback::* field) {
    CreatorUI::SwitchRow(
        page, key, hint, block.feedback.*field,
        {this, [this, field](bool on) { Edit([&](ControlBlock& now) { now.feedback.*field = on; }); }});
  };
  feedback("objects.feedback.flash", "objects.feedback.flash.hint", &ControlFeedback::flash);
  feedback("objects.feedback.press", "objects.feedback.press.hint", &ControlFeedback::press);
  Box& row =
      CreatorUI::LabelledRow(page, "objects.feedback.sound", InspectorTab::LabelWidth, "objects.feedback.sound.tip");
  const std::string sound = block.feedback.sound.value_or("");
  // Without a slash find_last_of gives npos, and adding 1 wraps it to 0, so the name then starts
  // at the beginning.
  const size_t name = sound.find_last_of('/') + 1;
  QueltButton& pick = CreatorUI::Button(
      row, sound.empty() ? "objects.feedback.sound.platform" : "", ButtonVariant::Secondary, "music_note",
      {this,
       [this] {
         // The picker answers later, when another control may be on the page. The one that was
         // open is captured and compared, and a link chosen for it is dropped if it is no longer
         // the one shown.
         CreatorMediaPicker::Pick("AUDIO",
                                  {feature(), [this, control = feature()](const std::string& link, const std::string&) {
                                     if (control != feature()) return;
                                     Edit([&](ControlBlock& now) { now.feedback.sound = link; }, true);
                                   }});
       }},
      ControlSize::Small);
  Factory::FillWidth(pick);
  if (!sound.empty()) {
    // Shows the file name without folder and ending: in "a/b/door.mp3" the name starts at 4 and
    // the dot is at 8, so four characters remain, "door". Without a dot the length becomes huge
    // and substr stops at the end of the text.
    pick.label->SetText(sound.substr(name, sound.rfind('.') - name));
    CreatorUI::IconButton(row, "ClearSound", "close", "objects.feedback.sound.clear",
                          {this, [this] { Edit([](ControlBlock& now) { now.feedback.sound.reset(); }, true); }},
                          ControlSize::Small);
  }
  Factory::FillWidth(CreatorUI::Button(page, "objects.use.stop", ButtonVariant::Ghost, "delete",
                                       {this,
                                        [this] {
                                          // The button can outlive its control, so the control is
                                          // looked up again. The rebuild comes last, so that the
                                          // page is made without the removed control.
                                          if (!feature()) return;
                                          feature()->Remove();
                                          QueltToasts::ShowKey("objects.use.stopped");
                                          QueltInspectorTabs::Rebuild(Id());
                                        }},
                                       ControlSize::Small, "objects.use.stop.tip"));
}

// ---- states

// A state may get another name while its row stays: the next button may be pressed already.
ControlState* ControlTab::StateIn(ControlBlock& block, size_t row) const {
  // Searches by the name remembered for the row, not by position, and gives null if no state has
  // that name. `row` must lie within states_. The pointer goes into block.states, so it must not
  // be kept once states are added or removed.
  const auto state = std::ranges::find(block.states, states_[row], &ControlState::name);
  return state == block.states.end() ? nullptr : &*state;
}

// Like Edit, but for one state: the change gets the block as well, for values such as `starts`
// that refer to a state by name. If the state is gone, the change is skipped.
template <class F>
void ControlTab::EditState(size_t row, F change, bool rebuild) {
  Edit(
      [&](ControlBlock& block) {
        if (ControlState* state = StateIn(block, row)) change(block, *state);
      },
      rebuild);
}

void ControlTab::AddStates(Node& page) {
  const ControlBlock block = feature()->block();
  Factory::Divider(page);
  CreatorUI::Overline(page, "objects.states");
  // The names must be in place before the rows are used, since the callbacks index states_ by row.
  // They are taken in the block's order, so that row n is also block.states[n] while the page is
  // built.
  states_.clear();
  for (const ControlState& state : block.states) states_.push_back(state.name);
  for (size_t row = 0; row < states_.size(); ++row) AddState(page, row);
  // Only a selector lets one add states and choose how it advances. Other kinds with states keep
  // the number they have.
  if (block.kind != ControlBlock::Selector) return;
  // States are told apart by name alone, so a new one must come with a name that no other state
  // has.
  QueltButton& add = CreatorUI::Button(
      page, "objects.states.add", ButtonVariant::Secondary, "add",
      {this, [this] { Edit([](ControlBlock& now) { now.states.push_back({.name = now.FreeName()}); }, true); }},
      ControlSize::Small, "objects.states.add.tip");
  Factory::FillWidth(add);
  // At eight states the button stays visible but can't be pressed. The rebuild after adding or
  // removing one decides this anew.
  add.SetInteractable(block.states.size() < MostStates);
  AddList(page, "objects.advance", InspectorTab::LabelWidth,
          {{ControlBlock::Next, QueltLoc::Get("objects.advance.next")},
           {ControlBlock::Pick, QueltLoc::Get("objects.advance.pick")}},
          block.advance, [](ControlBlock& now, const std::string& value) { now.advance = value; });
}

void ControlTab::AddState(Node& page, size_t row) {
  const ControlBlock& block = feature()->block();
  const ControlState& state = block.states[row];
  Box& card = CreatorUI::Card(page, "State", ColorRole::SurfaceSunken, 12, 10, 6);
  Box& head = CreatorUI::Row(card, "Head", 6, 36);
  TextField& field =
      CreatorUI::Field(head, "objects.states.name", state.name,
                       {this,
                        [this, row](const std::string& typed) {
                          // `name` refers to the remembered entry itself, so it is the name the
                          // state has before this edit.
                          const std::string now = Text::Cut(Text::Trim(typed), NameLength), &name = states_[row];
                          const ControlState* known = feature() ? feature()->block().State(now) : nullptr;
                          // Three cases leave the state alone: nothing typed, the same name again,
                          // or a name that belongs to another state. With "On" and "Off", typing
                          // "Off" in the row of "On" is ignored, because both rows would then find
                          // the same state.
                          if (now.empty() || now == name || (known && known->name != name)) return;
                          EditState(
                              row,
                              [&](ControlBlock& changed, ControlState& one) {
                                // `starts` holds a name, so it has to follow the rename, and it
                                // must be compared before one.name changes. If "Off" starts and
                                // becomes "Shut", `starts` becomes "Shut" too.
                                if (changed.starts == one.name) changed.starts = now;
                                one.name = now;
                              },
                              true);
                          // Only after the edit, because StateIn needs the old name to find the
                          // state. From here on the row's other callbacks find it by the new one.
                          states_[row] = now;
                        }},
                       150);
  field.limit = NameLength;
  // One that another state has doesn't count: the field says the name that it keeps.
  field.ended.Listen(Action<const std::string&>(&field, [this, row, &field](const std::string&) {
    // The list may have become shorter before the field reports its end, so the row is checked
    // first.
    if (row < states_.size()) field.SetQuietly(states_[row]);
  }));
  if (block.Start() == state.name) {
    const Color accent = CreatorUI::C(ColorRole::Accent);
    CreatorUI::Pill(head, QueltLoc::Get("objects.states.starts"), accent.WithAlpha(0.16f), accent);
  } else {
    // The callback reads the name when it is pressed, not when the page is built, so a rename just
    // before it still marks the right state.
    CreatorUI::Button(head, "objects.states.makeStart", ButtonVariant::Ghost, "flag",
                      {this, [this, row] { Edit([&](ControlBlock& now) { now.starts = states_[row]; }, true); }},
                      ControlSize::Small, "objects.states.makeStart.tip");
  }
  CreatorUI::Spring(head);
  // The button is offered from three states on, so removing one leaves at least two.
  if (block.kind == ControlBlock::Selector && block.states.size() > 2) {
    CreatorUI::IconButton(head, "Remove", "delete", "objects.states.remove.tip",
                          {this,
                           [this, row] {
                             Edit(
                                 [&](ControlBlock& now) {
                                   const std::string& name = states_[row];
                                   std::erase_if(now.states, [&](const ControlState& one) { return one.name == name; });
                                   // `starts` must not name a state that is gone, so the first one
                                   // left takes over: with Low, Mid and High, removing a starting
                                   // Low makes Mid the start.
                                   if (now.starts == name && !now.states.empty()) now.starts = now.states[0].name;
                                 },
                                 true);
                           }},
                          ControlSize::Small);
  }
  Box& glow = CreatorUI::Row(card, "Glow", 12);
  Factory::Size(CreatorUI::Label(glow, "objects.states.glow", TextRole::Caption, ColorRole::TextSecondary), StateLabels,
                26);
  CreatorUI::Swatches(glow, Glows, state.look.glow.value_or(NoGlow),
                      {this,
                       [this, row](const std::string& colour) {
                         EditState(
                             row,
                             [&](ControlBlock&, ControlState& one) {
                               // The swatch for none is stored as an empty optional, so the word
                               // itself never gets into the block from here.
                               one.look.glow = colour == NoGlow ? std::nullopt : std::optional(colour);
                             },
                             true);
                       }},
                      26);
  Values turns{{"0", QueltLoc::Get("objects.states.turn.none")}};
  for (int degrees : {45, 90, -45, -90, 180})
    turns.emplace_back(std::to_string(degrees), QueltLoc::Get("objects.states.turn.degrees", {degrees}));
  // Only the turn about z is offered and shown. Written turns -45 into the same text that
  // std::to_string made for its entry.
  AddList(card, "objects.states.turn", StateLabels, turns, Written(state.look.Turned().z),
          [this, row](ControlBlock& now, const std::string& value) {
            ControlState* one = StateIn(now, row);
            if (!one) return;
            // Reset first, so that "0" leaves no turn stored at all instead of one of zero
            // degrees. Another choice replaces the whole turn, with x and y at 0.
            one->look.turn.reset();
            if (value != "0") one->look.turn = {0, 0, Numbers::ParseFloat(value).value_or(0)};
          });
  AddWords(card, "objects.states.prompt.placeholder", state.prompt, LabelLength, [this, row](ControlBlock& now) {
    ControlState* one = StateIn(now, row);
    return one ? &one->prompt : nullptr;
  });
  AddLamps(card, state, row);
}

// "+12" lights the lamp 12 in this state, "-12" puts it out.
void ControlTab::AddLamps(Node& card, const ControlState& state, size_t row) {
  Values lamps{{"", QueltLoc::Get("objects.states.light.none")}};
  for (const RuntimeMadeObject* thing : RuntimeMadeObject::All.Get()) {
    // A lamp is stored by its id, so an object without one can't be chosen. Hidden objects and
    // those with no light in them are left out too.
    if (thing->objectApiID.empty() || !thing->node().shown() || !thing->node().Below<Light>()) continue;
    lamps.emplace_back("+" + thing->objectApiID, QueltLoc::Get("objects.states.light.on", {NameOf(*thing)}));
    lamps.emplace_back("-" + thing->objectApiID, QueltLoc::Get("objects.states.light.off", {NameOf(*thing)}));
  }
  // Day and night is offered as if it were one more lamp, under the id AsLamp: "+" stands for
  // night and "-" for day.
  for (const char* time : {"+", "-"})
    lamps.emplace_back(time + std::string(DayNightManager::AsLamp),
                       QueltLoc::Get(*time == '+' ? "objects.states.light.night" : "objects.states.light.day"));
  const auto& light = state.look.light;
  // The list can show one lamp, so the first entry is taken: "12" with false reads "-12". An empty
  // map gives the empty value, which is the entry for none.
  const std::string now = light.empty() ? "" : (light.begin()->second ? "+" : "-") + light.begin()->first;
  AddList(card, "objects.states.light", StateLabels, lamps, now,
          [this, row](ControlBlock& block, const std::string& value) {
            ControlState* one = StateIn(block, row);
            if (!one) return;
            // Clears all entries, since the list stands for a single choice. "+12" then becomes
            // light["12"] = true and "-12" becomes false; the empty value leaves the map empty and
            // must not be indexed.
            one->look.light.clear();
            if (!value.empty()) one->look.light[value.substr(1)] = value[0] == '+';
          });
}

// ---- a keypad

void ControlTab::AddKeypad(Node& page) {
  const KeypadRules& rules = feature()->block().keypad;
  Factory::Divider(page);
  CreatorUI::Overline(page, "objects.keypad");
  // SetCode keeps a fingerprint and not the code, so the page can only say whether there is a
  // code, be it from here or from a variable.
  CreatorUI::Hint(page, rules.hash || rules.variable ? "objects.keypad.codeSet" : "objects.keypad.noCode");
  Box& row = CreatorUI::Row(page, "Code", 8, 38);
  TextField& field = CreatorUI::Field(row, "objects.keypad.code.placeholder", code_, {});
  field.SetContent(TextField::Content::Password);
  // The text is kept at each change, so that a rebuild caused by another row can fill the field
  // again. Nothing reaches the block until SetCode runs.
  field.changed.Listen(Action<const std::string&>(this, [this](const std::string& typed) { code_ = typed; }));
  // SetCode has no other way to the field, which it needs for showing that a code was refused.
  codeField_ = field;
  CreatorUI::Button(row, "objects.keypad.setCode", ButtonVariant::Secondary, "check",
                    EntersWhenLeft(field, {this, &ControlTab::SetCode}), ControlSize::Small,
                    "objects.keypad.setCode.tip");
  AddList(page, "objects.keypad.opens", InspectorTab::LabelWidth,
          {{KeypadRules::Room, QueltLoc::Get("objects.keypad.opens.room")},
           {KeypadRules::Person, QueltLoc::Get("objects.keypad.opens.person")}},
          rules.opens, [](ControlBlock& now, const std::string& value) { now.keypad.opens = value; });
  CreatorUI::SwitchRow(page, "objects.keypad.wait.label", "objects.keypad.wait.hint", rules.wait,
                       {this, [this](bool on) { Edit([&](ControlBlock& now) { now.keypad.wait = on; }); }});
  CreatorLinks::ToFlow(page, "objects.keypad.unlocks");
}

void ControlTab::SetCode() {
  const std::string code = Text::Trim(code_);
  const auto length = static_cast<int>(Text::Length(code));
  // A refused code leaves the block as it was, and code_ keeps what was typed so that it can be
  // corrected.
  if (code.empty() || length > KeypadRules::LongestCode) {
    if (codeField_) UI::QueltField::Refuse(*codeField_);
    return QueltToasts::ShowKey("objects.keypad.codeLength", ToastKind::Warning);
  }
  // Must come before Edit: that rebuilds the page, and AddKeypad fills the field from code_. The
  // trimmed copy in `code` is what gets stored.
  code_.clear();
  Edit(
      [&](ControlBlock& now) {
        now.keypad.hash = KeypadRules::Fingerprint(code);
        // A code typed here takes the place of one that came from a variable, so the two are never
        // both set by this edit.
        now.keypad.variable.reset();
        // Length and letters are stored beside the fingerprint, because they can't be read from it
        // later. "4711" gives 4 and no letters; "47A1" gives 4 with letters, as does anything that
        // isn't wholly made of 0 to 9.
        now.keypad.length = length;
        now.keypad.letters = !std::ranges::all_of(code, [](char one) { return one >= '0' && one <= '9'; });
      },
      true);
  QueltToasts::ShowKey("objects.keypad.codeSaved", ToastKind::Success);
}

// ---- a dial

void ControlTab::AddDial(Node& page) {
  const DialRules& rules = feature()->block().dial;
  Factory::Divider(page);
  CreatorUI::Overline(page, "objects.dial");
  // Makes a row for number cells that share its width. It is called once for the travel and once
  // more for the right range.
  const auto numbers = [&] {
    Box& row = CreatorUI::Row(page, "Numbers", 8, 58);
    row.node().Get<RowLayout>()->SetExpand(true, false);
    return &row;
  };
  Box& travel = *numbers();
  AddNumber(travel, "objects.dial.from", rules.from, [](ControlBlock& now, float value) { now.dial.from = value; });
  AddNumber(travel, "objects.dial.to", rules.to, [](ControlBlock& now, float value) { now.dial.to = value; });
  // Keeps the step above zero: a typed 0 or -1 is stored as 0.01, and the rebuild shows that
  // number.
  AddNumber(travel, "objects.dial.step", rules.step,
            [](ControlBlock& now, float value) { now.dial.step = std::max(value, 0.01f); });
  CreatorUI::Field(
      CreatorUI::LabelledRow(page, "objects.dial.unit", InspectorTab::LabelWidth, "objects.dial.unit.tip"),
      "objects.dial.unit.placeholder", rules.unit.value_or(""),
      {this, [this](const std::string& typed) {
         // A field with nothing but spaces means no unit, stored as an empty optional and not as
         // an empty string.
         const std::string unit = Text::Trim(typed);
         Edit([&](ControlBlock& now) { now.dial.unit = unit.empty() ? std::nullopt : std::optional(unit); });
       }});
  AddList(page, "objects.dial.style", InspectorTab::LabelWidth,
          {{DialRules::Round, QueltLoc::Get("objects.dial.style.round")},
           {DialRules::Slider, QueltLoc::Get("objects.dial.style.slider")}},
          rules.style, [](ControlBlock& now, const std::string& value) { now.dial.style = value; });
  CreatorUI::SwitchRow(page, "objects.dial.right", "objects.dial.right.hint", rules.hasRight,
                       {this, [this](bool on) {
                          Edit(
                              [&](ControlBlock& now) {
                                DialRules& dial = now.dial;
                                dial.hasRight = on;
                                // A range that can already be right is kept. Otherwise both ends
                                // get the same snapped value from At(0.5f), so the maker starts
                                // from a single right value and widens it. Switching off leaves
                                // the ends alone, so they are still there next time.
                                if (on && !dial.CanBeRight()) dial.rightFrom = dial.rightTo = dial.Snap(dial.At(0.5f));
                              },
                              true);
                        }});
  // These cells exist only while the switch is on, which is why the switch above rebuilds the
  // page.
  if (!rules.hasRight) return;
  Box& right = *numbers();
  AddNumber(right, "objects.dial.rightFrom", rules.rightFrom,
            [](ControlBlock& now, float value) { now.dial.rightFrom = value; });
  AddNumber(right, "objects.dial.rightTo", rules.rightTo,
            [](ControlBlock& now, float value) { now.dial.rightTo = value; });
}

}  // namespace Quelt::Creator
