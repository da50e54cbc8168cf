/*
 * Runs a thing that people press, hold, switch, pick from, unlock or turn: it keeps and reads its
 * state, decides who may use it, and shows the state on its parts and lamps. A use goes from the
 * prompt through Pressed, a hold if one is asked for, and Complete, which then advances the state
 * or opens a panel; Chosen or Answered end what a panel began. Each new state passes through
 * Refresh, which compares it with the one shown and tells listeners. Movement, glow and holds go
 * on in Advance, which runs once Wake has handed the control to the desk.
 */
#include "app/activity/controls/QueltControl.h"

#include "app/activity/controls/ControlDesk.h"
#include "app/activity/controls/ControlPanels.h"
#include "app/activity/flow/PersonValues.h"
#include "app/activity/hands/QueltItemInput.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/files/pictures/CreatorSounds.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/network/hub/ForPeople.h"
#include "app/people/pointing/CreatorHoldRing.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltOutlineShell.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/models/MovingPart.h"
#include "app/space/nodes/EditBounds.h"
#include "app/space/nodes/QueltUsable.h"
#include "app/space/surroundings/DayNightManager.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc, UI::PlayNotice, UI::QueltUICue, UI::QueltUISound;

namespace {

constexpr double FlashSeconds = 0.25, PressSeconds = 0.15;
constexpr float PressDepth = 0.015f, LeastHold = 0.2f, TurnSeconds = 0.18f;
constexpr std::string_view RolePrefix = "role:";

std::string ItemWords(const std::string& typeOrTag) { return QueltItems::NameOf(typeOrTag); }

// Other uses of the thing, such as a close look, are offered by a click alone.
bool ClickMeansOther(const QueltInteractable& use) {
  return std::ranges::any_of(use.node().components(), [&](const Own<Component>& one) {
    const auto* other = As<QueltInteractable>(*one);
    return other && other != &use && other->UseWith() == QueltInteractable::UseClick;
  });
}

}  // namespace

QueltControl* QueltControl::Get(std::string_view nameOrId) {
  const std::string wanted = Text::Trim(nameOrId);
  // The label is searched only for a name that isn't found here. An empty name ends here too,
  // whatever the lookup gave.
  if (QueltControl* named = PlacedFeature::Get(wanted); named || wanted.empty()) return named;
  const auto found = std::ranges::find_if(
      Present(), [&](const QueltControl* one) { return Text::EqualIgnoringCase(one->Label(), wanted); });
  return found == Present().end() ? nullptr : *found;
}

std::string QueltControl::Label() const {
  // Without a label of its own, it bears the words for its kind. Two such buttons answer to the
  // same name, and Get takes the first.
  return block().label.IsEmpty() ? QueltLoc::Get("objects.kind." + block().kind) : block().label.Get();
}

// ---- its state

// As it is kept, if it still fits what the control is now.
std::optional<std::string> QueltControl::Raw(const RoomPlayer* player) const {
  // Stays empty if nothing is kept, which counts as no state at all. The room, one's own map and
  // another person's info are the three places to look.
  std::string raw;
  if (!block().IsPersonal()) {
    raw = Net::RoomInfo(StateKey + Id());
  } else if (!player || player == Net::Me()) {
    // One's own states are read from the map that SetMine fills, not from what it sends to the
    // others.
    const auto mine = mine_->find(Id());
    if (mine != mine_->end()) raw = mine->second;
  } else {
    // Another person's states come as one JSON object with a state for each control id. If it
    // can't be read, or isn't an object, nothing is kept.
    const Reading<Json> all = ReadJson(Net::Info(player, PersonalKey));
    if (all && all->is_object()) raw = TextOf(*all, Id());
  }
  if (raw.empty()) return {};
  if (block().HasStates()) {
    // A kept name that no state bears any more, say after its makers renamed it, gives nothing,
    // and StateFor falls back to the start.
    const ControlState* state = block().State(raw);
    return state ? std::optional(state->name) : std::nullopt;
  }
  // Without states, a dial accepts only a number and a keypad only "open". So an "on" left from
  // when the thing was a switch doesn't reach a dial, and other kinds keep nothing here.
  const bool fits = block().kind == ControlBlock::Dial     ? Numbers::ParseFloat(raw).has_value()
                    : block().kind == ControlBlock::Keypad ? raw == Open
                                                           : false;
  return fits ? std::optional(raw) : std::nullopt;
}

std::string QueltControl::StateFor(const RoomPlayer* player) const {
  if (std::optional<std::string> raw = Raw(player)) return *raw;
  return block().Start();
}

// Where the state isn't a number, the dial stands at its start.
float QueltControl::Value() const { return Numbers::ParseFloat(State()).value_or(block().dial.start); }

std::string QueltControl::ValueWords(float value) const {
  const std::string number = UI::QueltNumbers::Say(value, "0.##");
  const std::string unit = block().dial.unit.value_or("");
  return unit.empty() ? number : number + " " + unit;
}

std::string QueltControl::Written(float value) const { return Numbers::Format(block().dial.Snap(value), "0.####"); }

void QueltControl::SetState(const std::string& state) {
  if (block().IsPersonal()) return SetMine(Id(), state);
  RoomTable values{{StateKey + Id(), state}};
  const auto lights = [](const ControlState& one) { return !one.look.light.empty(); };
  // Where a state switches lights, the change gets its number in the same table as the state, so
  // whoever reads the room later can tell which of several controls was changed last.
  if (std::ranges::any_of(block().states, lights)) values[OrderKey + Id()] = std::to_string(NextChange());
  Net::SetRoomInfo(values);
  // Does nothing if this state is shown already, so setting the same one twice neither sounds nor
  // tells listeners again.
  Refresh();
}

int QueltControl::ChangedAt() const {
  const std::string_view told = block().IsPersonal() ? std::string_view() : Net::RoomInfo(OrderKey + Id());
  // A personal control has no number in the room, so only the device's own count speaks for it.
  // Otherwise the higher one wins: 7 in the room and 5 here give 7.
  return std::max(Numbers::ParseInt(told).value_or(0), changedAt_);
}

// Lifts the shared count to the highest number that a control knows before adding one. With the
// count at 5 and controls at 3 and 7, the next change is 8, later than both.
int QueltControl::NextChange() {
  for (const QueltControl* one : QueltRecords::All<QueltControl>(Kind))
    changes_ = std::max(changes_.Get(), one->ChangedAt());
  return ++changes_.Get();
}

void QueltControl::SetStateFor(RoomPlayer* player, const std::string& state) {
  // SetMine writes only for who plays here, so somebody else's personal state is sent to that
  // person's device. For a state of the room, the player makes no difference.
  if (block().IsPersonal() && player && player != Net::Me())
    Net::Notice(ControlDesk::SayPersonal, ControlDesk::Personal{Id(), state}, player);
  else
    SetState(state);
}

void QueltControl::SetMine(const std::string& id, const std::string& state) {
  mine_.Get()[id] = state;
  // All personal states share one key, so the whole map is written each time. With the changed one
  // alone, the others would be lost to everybody else.
  Json all = Json::object();
  for (const auto& [id, value] : *mine_) all[id] = value;
  Net::SetInfo(Net::Me(), PersonalKey, WriteJson(all));
  // Outside the loop, `id` is the parameter again. If the control isn't here yet, its state waits
  // in the map until Raw asks for it.
  if (QueltControl* control = Find(id)) control->Refresh();
}

// ---- who may use it

static bool IsForMe(const QueltControl& control) {
  // Hosts pass before any rule on people or roles is read. For the rest, "role:guard" asks for the
  // role "guard", and what is neither Hosts nor a role lets everybody through.
  if (QueltPlayers::HostsHere()) return true;
  if (!QueltPlayers::MayUse(control.Id())) return false;
  const std::string& who = control.block().who;
  if (who == ControlBlock::Hosts) return QueltPlayers::Leads();
  return !who.starts_with(RolePrefix) || QueltPlayers::RoleOf() == who.substr(RolePrefix.size());
}

bool QueltControl::MayUse() const {
  // What this person was told goes before what the room says: somebody allowed by name may use it
  // though the room holds "0". Both refusals bind hosts as well, since IsForMe is asked only
  // afterwards.
  const auto mine = allowed_->find(Id());
  if (mine != allowed_->end() && !mine->second) return false;
  if (mine == allowed_->end() && Net::RoomInfo(AllowKey + Id()) == "0") return false;
  return QueltUsable::Allowed(Id()) && IsForMe(*this);
}

void QueltControl::Allow(bool allow, const std::vector<RoomPlayer*>* people) {
  // Only a rule for everybody is kept in the room, where MayUse finds it for those who come later.
  // One for chosen people is merely sent to them.
  if (!people) Net::SetRoomInfo(AllowKey + Id(), allow ? RoomValue() : RoomValue("0"));
  ForPeople::Tell(ControlDesk::SayAllowed, Id(), ControlDesk::Allowed{Id(), allow},
                  people ? ForPeople::People(*people) : std::nullopt);
}

// ---- using it

int QueltControl::TimesUsed() const { return static_cast<int>(PersonValues::Of(nullptr, UsesValue, Id()).value_or(0)); }

Bounds QueltControl::Seen() const {
  Bounds seen;
  for (const Renderer* part : node().AllBelow<Renderer>()) {
    if (part->ActiveAndEnabled() && part->mesh() && !part->node().Get<EditExcludeFromBounds>() &&
        RuntimeMadeObject::Holds(node(), *part))
      seen.Add(part->WorldBounds());
  }
  // With nothing to draw, a box that reaches 0.1 to each side of its position stands in, so the
  // prompt still has an area to aim at.
  return seen.Empty() ? Bounds{node().position() - One * 0.1f, node().position() + One * 0.1f} : seen;
}

void QueltControl::OnStart() {
  spot_ = node().AddChild("ControlPromptSpot");
  use_ = node().Add<QueltInteractable>([this](QueltInteractable& made) {
    made.promptKey = "objects.prompt.words";
    made.anchor = spot_;
    made.height = 0;
    made.targetArea = {this, [this](Bounds& area) { area = Seen(); }};
    made.available = {this, &QueltControl::Available};
    // That it has to be held says its prompt: it shows whatever else its makers chose.
    made.useWithOf = {this, [this](std::string& word) {
                        word = element().UseWith();
                        // A hold turns Click into Both, so that the prompt appears. If another use
                        // of the thing has the click, Both then shrinks to Prompt. A Click without
                        // a hold stays as it is.
                        if (block().use.hold > 0 && word == QueltInteractable::UseClick)
                          word = QueltInteractable::UseBoth;
                        if (word == QueltInteractable::UseBoth && ClickMeansOther(*use_))
                          word = QueltInteractable::UsePrompt;
                      }};
    made.Interacted.Listen(this, [this] {
      // Where a hold is needed, a click on the thing itself belongs to PressedDown. Counting it
      // here as well would start the hold anew.
      if (block().use.hold <= 0 || !QueltInteractable::ClickedOn(node())) Pressed();
    });
  });
  // Quietly, since this is the first look: it gathers the moving pieces and poses them at once,
  // without a sound or an event.
  Refresh(true);
}

void QueltControl::Available(bool& may) {
  using Offer = QueltItemInput::Offer;
  const Offer offer = QueltItemInput::Offered();
  may = Net::Online() && !EditMode::IsOn() && !ControlPanels::Showing() && offer != Offer::PutOn &&
        offer != Offer::GiveTo;
  if (!may) return;
  // The spot has to be placed first, because the distance below is measured from where it stands
  // now.
  spot_->SetPosition(label_.Beside(Seen(), use_->PromptTransform()));
  // As near to the control, on whichever side its label stands.
  const Vector3 aside = spot_->position() - node().position();
  // A reach below 1 counts as 1, and height is left out. A reach of 0.5 with the spot 0.3 and 0.4
  // aside gives 1 + 0.5 = 1.5.
  use_->distance = std::max(block().reach, 1.0f) + std::hypot(aside.x, aside.z);
  // People who may not use it are told why when they try.
  use_->held = block().use.hold > 0;
  use_->comesLast = !MayUse();  // people who stand beside it mean a thing that they can use
  // A control that is on already, or a door that is open, refuses them nothing: it shows no prompt.
  may = !use_->comesLast || !block().HasStates() || State() == block().Start();
  if (!may) return;
  // A control that is meant for others says so first. The remaining hints are for a refusal that
  // comes from elsewhere, such as Allow.
  use_->SetHint(!use_->comesLast           ? ""
                : !IsForMe(*this)          ? "objects.hint.notForYou"
                : UI::ScreenPlaces::Task() ? "objects.hint.task"
                                           : "objects.hint.later");
  if (use_->comesLast) return use_->SetPrompt("objects.prompt.notForYou", "front_hand", {Label()});
  // A state may bring its own words for the prompt, such as what a press would do next. Without
  // them, the label serves.
  const ControlState* state = block().HasStates() ? block().State(State()) : nullptr;
  const std::string words = state && !state->prompt.Get().empty() ? state->prompt.Get() : Label();
  use_->SetPrompt(block().use.hold > 0 ? "objects.prompt.hold" : "objects.prompt.words",
                  block().use.item ? "front_hand" : "touch_app", {words});
}

bool QueltControl::HandFits() const {
  const std::string item = block().use.item.value_or("");
  return item.empty() || (QueltBag::Hand() && QueltBag::Hand()->Is(item));
}

void QueltControl::Pressed() {
  if (!MayUse()) return PlayNotice::ShowKey("objects.notForYou.toast");
  // Set by Answered after a code with a wait. Rounded up, so that 0.2 seconds left read as 1 and
  // not as 0.
  if (const double left = lockedUntil_ - Clock::RealTime(); left > 0)
    return PlayNotice::ShowKeyWith("objects.keypad.wait", UI::ToastKind::Info, {static_cast<int>(std::ceil(left))});
  if (!HandFits()) {
    const std::string message = block().use.message.Get();
    QueltUISound::Play(QueltUICue::Warning);
    return PlayNotice::Show(message.empty() ? QueltLoc::Get("objects.needItem", {ItemWords(*block().use.item)})
                                            : message);
  }
  if (block().use.hold <= 0) return Complete();
  // From 0 on a hold is running, and Advance fills it up to 1; -1 means that none is. Without Wake
  // below, nothing would count it.
  holding_ = 0;
  onThing_ = false;
  Wake();
}

void QueltControl::PressedDown() {
  if (block().use.hold <= 0 || !use_ || !use_->ClickWouldOpen()) return;
  Pressed();
  // Pressed clears this mark, so it is set afterwards, and only if a hold is running: a refused
  // press leaves `holding_` at -1.
  onThing_ = holding_ >= 0;
}

// The needed item may have been given away while the key was held.
void QueltControl::Complete() {
  if (!MayUse() || !HandFits()) return;
  std::optional<ItemUnit> with;
  if (const std::string item = block().use.item.value_or(""); !item.empty()) {
    // Copied before it may leave the bag, as the events below and `usedWith_` still need to know
    // what it was.
    with = *QueltBag::Hand();
    if (block().use.useUp) QueltBag::Remove(with->type, 1);
  }
  PersonValues::Show(UsesValue, Id(), static_cast<float>(TimesUsed() + 1));
  Feedback();
  (*Used)(*this, with ? &*with : nullptr);
  if (!block().IsPersonal()) ControlDesk::TellUse(*this, with ? with->type : "");
  // What can go on by itself does so at once, so a selector comes to its panel only if its states
  // are to be picked.
  if (block().kind == ControlBlock::Switch || (block().HasStates() && block().advance != ControlBlock::Pick))
    Advanced();
  else if (block().kind == ControlBlock::Selector)
    ControlPanels::Pick(*this);
  else if (block().kind == ControlBlock::Keypad)
    ControlPanels::Keypad(*this);
  else if (block().kind == ControlBlock::Dial)
    ControlPanels::Dial(*this);
  // Kept for Chosen and Answered, which may come much later, when a panel has done its work.
  usedWith_ = std::move(with);
  // A picking selector, and a dial without a right range, are done only when their panel calls
  // Chosen. The others are asked now, and IsSolved holds back a keypad that is still locked or a
  // dial that stands wrong.
  const bool asksToChoose = (block().kind == ControlBlock::Selector && block().advance == ControlBlock::Pick) ||
                            (block().kind == ControlBlock::Dial && !block().dial.hasRight);
  if (!asksToChoose) Chosen();
}

// A keypad that never had a code can't be opened. Others may have opened it, or turned the dial rightly.
bool QueltControl::IsSolved() const {
  const KeypadRules& code = block().keypad;
  if (block().kind == ControlBlock::Keypad)
    return IsOpen() || (code.hash.value_or("").empty() && code.variable.value_or("").empty());
  // Buttons, switches and selectors have nothing to find out, and neither has a dial without a
  // right range.
  return block().kind != ControlBlock::Dial || !block().dial.hasRight || block().dial.IsRight(Value());
}

void QueltControl::Chosen() {
  if (IsSolved()) (*Done)(*this, usedWith_ ? &*usedWith_ : nullptr);
}

void QueltControl::Advanced() {
  const auto& states = block().states;
  if (states.empty()) return;
  const auto now = std::ranges::find(states, State(), &ControlState::name);
  // Past the last state it begins again: of three, the one at 1 leads to 2, and the one at 2 to 3
  // % 3 = 0. A state that isn't in the list leads to the first.
  const size_t next = now == states.end() ? 0 : static_cast<size_t>(now - states.begin() + 1) % states.size();
  SetState(states[next].name);
}

void QueltControl::EnterCode(const std::string& code) {
  // Only a personal keypad that compares with a variable is judged on this device. Every other
  // code goes to the desk.
  if (!block().IsPersonal() || !block().keypad.variable) return ControlDesk::AskCode(*this, code);
  Answered(ControlDesk::IsRight(*this, code), 0);  // the variable may be one's own
}

void QueltControl::Answered(bool right, float wait) {
  // A wait of 0 leaves an earlier lock as it is.
  if (wait > 0) lockedUntil_ = Clock::RealTime() + wait;
  // Comes before Done, so that its listeners find the keypad open. What belongs to the room isn't
  // written here.
  if (right && block().IsPersonal()) SetMine(Id(), Open);
  if (right) (*Done)(*this, usedWith_ ? &*usedWith_ : nullptr);
  QueltUISound::Play(right ? QueltUICue::Success : QueltUICue::Error);
  (*CodeEntered)(*this, right, wait);
}

void QueltControl::Feedback() {
  const ControlFeedback& feedback = block().feedback;
  if (feedback.sound)
    CreatorSounds::PlayAt(*feedback.sound, node().position());
  else
    QueltUISound::Play(QueltUICue::Click);
  // Only the end of each effect is noted. Glow and Advance compare it with the clock, and Wake has
  // them run.
  if (feedback.flash) flashUntil_ = Clock::RealTime() + FlashSeconds;
  if (feedback.press) pressUntil_ = Clock::RealTime() + PressSeconds;
  Wake();
}

// ---- as it shows

void QueltControl::OnBlock() {
  // A loud Refresh compares only the names of states, so it would miss a new look under the same
  // name. The quiet one gathers and poses everything again.
  Refresh(true);
  (*Changed)();
}

void QueltControl::OnShown() {
  // If a state was shown before, the change since then is told with its sound and event. If none
  // was, there is nothing to compare with, and it settles quietly.
  if (use_) Refresh(!*shown_);  // it may have changed while it was hidden
  (*Changed)();
}

void QueltControl::OnHidden() {
  // The ring is shared, so it is hidden only if this control was being held; another one may be
  // using it.
  if (std::exchange(holding_, -1.0f) >= 0) CreatorHoldRing::Hide();
  (*Changed)();
}

void QueltControl::OnDestroy() {
  // Outline, prompt and spot were made by this control, so they go with it, and Rest puts the
  // parts back as they stood.
  if (*outline_) Destroy((*outline_)->node());
  if (use_) Destroy(*use_);
  if (spot_) Destroy(*spot_);
  Rest();
}

// Its model may have come since, or another one.
void QueltControl::Rest() {
  // The list is emptied, so the parts are gathered afresh when needed. Their scale stays as it is
  // now, and a part that has gone is passed over.
  for (const Part& part : std::exchange(*parts_, {})) {
    if (part.node) part.node->SetLocalPose(part.place, part.turn, part.node->localScale());
  }
  // These say how far the parts are from their own places. Left as they were, the next Pose would
  // make the parts jump.
  turned_ = moved_ = push_ = {};
  share_ = 0;
}

// While its makers are at work, it stands as they have put it.
void QueltControl::Refresh(bool quietly) {
  const bool editing = EditMode::IsOn();
  const std::optional<std::string> now = editing ? std::nullopt : std::optional(State());
  if (!quietly && now == *shown_) return;
  if (quietly) {
    // Has to come before the pieces are gathered: their present place is noted as the one at rest,
    // and a piece caught halfway would keep that offset.
    Rest();
    CollectPieces(node());
  }
  const std::optional<std::string> before = std::exchange(*shown_, now);
  // A higher number from the room is taken over; otherwise the change gets a new one here. With 4
  // noted, 9 from the room gives 9, while another 4 leads to NextChange.
  if (before && now && *before != *now) {
    const int told = ChangedAt();
    changedAt_ = told > changedAt_ ? told : NextChange();
  }
  const bool tells = !quietly && before && now;
  const ControlState* state = now ? block().State(*now) : nullptr;
  if (editing) {
    // While editing, Switch frees each lamp that a state names, whichever state was on.
    for (const ControlState& one : block().states) Switch(one.look);
  } else if (state) {
    Switch(state->look);
    if (tells && state->look.sound) CreatorSounds::PlayAt(*state->look.sound, node().position());
  }
  // A change that is told moves in steps through Advance. One that isn't goes the whole way at
  // once.
  if (!tells) Pose(state ? &state->look : nullptr, 1);
  Wake();
  if (block().kind == ControlBlock::Dial && !editing) {
    const bool right = block().dial.IsRight(Value());
    // Noted on quiet passes too, so a dial that is right when it first appears doesn't sound. Only
    // the step from wrong to right does.
    const std::optional<bool> was = std::exchange(*wasRight_, right);
    if (tells && was && right && !*was) {
      QueltUISound::Play(QueltUICue::Success);
      (*DialRight)(*this);
    }
  }
  // Comes last, so that listeners find the lamps and `shown_` already changed, even if they set
  // another state themselves.
  if (tells) (*StateChanged)(*this, *now);
}

void QueltControl::Switch(const StateLook& look) {
  for (const auto& [id, on] : look.light) {
    if (id == DayNightManager::AsLamp) {
      DayNightManager::Follow(on && !EditMode::IsOn());
      continue;
    }
    const RuntimeMadeObject* lamp = RuntimeMadeObject::WithId(id);
    // An empty value while editing means that no state decides about the lamp. An id without an
    // object or without traits is skipped.
    if (auto* traits = lamp ? lamp->node().Get<QueltElementTraits>() : nullptr)
      traits->Light(EditMode::IsOn() ? std::nullopt : std::optional(on));
  }
}

void QueltControl::CollectPieces(Node& node) {
  for (Node* child : node.children()) {
    // Another made object has pieces of its own, so the search stops there. Below a moving piece
    // it goes on, so pieces within pieces are found too.
    if (child->Get<RuntimeMadeObject>()) continue;
    if (const MovingPart* moves = MovingPart::Named(child->name))
      parts_->push_back({*child, child->localPosition(), child->localRotation(), moves});
    CollectPieces(*child);
  }
}

// The parts that the control draws itself. Other things that hang under it stay where they are.
void QueltControl::CollectParts() {
  // Only direct children are taken, as whatever hangs below moves along. Pose comes here only if
  // no moving pieces were found.
  for (Node* child : node().children()) {
    if (child->Get<RuntimeMadeObject>() || !child->Below<Renderer>() || child->name.starts_with("Screen") ||
        child->name == "Label" || child->name == "Focus")
      continue;
    parts_->push_back({*child, child->localPosition(), child->localRotation()});
  }
}

// Switches and selectors by the place of their state, dials by their value. What a keypad locks opens with it.
float QueltControl::Share() const {
  if (!*shown_) return 0;
  if (block().kind == ControlBlock::Dial) return block().dial.ShareOf(Value());
  if (block().kind == ControlBlock::Keypad) return **shown_ == Open;
  const auto state = std::ranges::find(block().states, **shown_, &ControlState::name);
  // Fewer than two states give 0, which also keeps the division below from having 0 under it.
  // Three states stand at 0, 0.5 and 1.
  if (!block().HasStates() || state == block().states.end() || block().states.size() < 2) return 0;
  return static_cast<float>(state - block().states.begin()) / static_cast<float>(block().states.size() - 1);
}

void QueltControl::Pose(const StateLook* look, float share) {
  const Vector3 turn = look ? look->Turned() : Vector3{}, move = look ? look->Moved() : Vector3{};
  if (parts_->empty()) {
    // Nothing is gathered until a look or a press has something to move.
    if (turn == turned_ && move == moved_ && push_ == Vector3{}) return;
    CollectParts();
  }
  turned_ = Lerp(turned_, turn, share);
  moved_ = Lerp(moved_, move, share);
  share_ = Lerp(share_, Share(), share);
  for (const Part& part : *parts_) {
    // A springing piece knows only pressed or not, 1 or 0, and follows no state. The other pieces
    // stand where `share_` puts them.
    if (part.node && part.moves && *shown_)
      part.moves->Place(*part.node, part.place, part.turn, part.moves->springs ? push_ != Vector3{} : share_);
    else if (part.node)
      part.node->SetLocalPose(part.place + moved_ + push_, Quaternion::Euler(turned_) * part.turn,
                              part.node->localScale());
  }
}

void QueltControl::Glow() {
  std::optional<Color> colour;
  const ControlState* state = *shown_ ? block().State(**shown_) : nullptr;
  // The short flash of a use goes before the lasting glow of a state, which returns once the flash
  // is over.
  if (Clock::RealTime() < flashUntil_)
    colour = CreatorUI::C(ColorRole::Accent);
  else if (state && state->look.glow)
    colour = UI::QueltTheme::TryHex(*state->look.glow);
  // Without a colour, the outline is removed altogether. With one, it is built once and then only
  // painted anew.
  if (!colour) {
    if (*outline_) Destroy((*outline_)->node());
    *outline_ = nullptr;
    return;
  }
  if (!*outline_) *outline_ = Ref<QueltOutlineShell>(QueltOutlineShell::Build(node(), QueltOutlineShell::BelowPrompts));
  (*outline_)->Paint(*colour);
}

// Has the desk call Advance for each frame until that returns false. Whatever sets a time, a hold
// or a new pose has to call it, or nobody would see it happen.
void QueltControl::Wake() { ControlDesk::Follow(*this); }

bool QueltControl::Advance() {
  const double now = Clock::RealTime();
  if (holding_ >= 0) {
    const bool held = onThing_ ? ControlDesk::HeldDown() : use_ && use_->IsShowing() && use_->UseHeld();
    // Counts as a share of the whole hold: with 2 seconds, a frame of 0.1 adds 0.05. Letting go
    // drops it to -1, so a new try starts from nothing. A hold under 0.2 seconds takes 0.2.
    holding_ = held ? holding_ + static_cast<float>(Clock::RealDelta()) / std::max(block().use.hold, LeastHold) : -1;
    if (holding_ < 0 || holding_ >= 1) {
      // The hold is ended before Complete runs, so nothing that the use sets off finds it still
      // going.
      const bool whole = std::exchange(holding_, -1.0f) >= 1;
      CreatorHoldRing::Hide();
      if (whole) Complete();
    } else {
      CreatorHoldRing::Show(use_->PromptTransform() ? use_->PromptTransform() : spot_.Get(), holding_);
    }
  }
  const bool pressed = block().feedback.press && now < pressUntil_;
  push_ = {};
  if (pressed) {
    const Node* eye = QueltViewer::Eye();
    const Vector3 to = eye ? (eye->position() - node().position()).Unit() : -Forward;
    // Parts have places in the node's own space, so the direction to the viewer is turned back
    // into it. The minus sends them away from the eye.
    push_ = node().rotation().Inverse() * to * -PressDepth;
  }
  const ControlState* state = *shown_ ? block().State(**shown_) : nullptr;
  const StateLook* look = state ? &state->look : nullptr;
  const Vector3 turn = look ? look->Turned() : Vector3{}, move = look ? look->Moved() : Vector3{};
  // Each step covers only a share of what is left and would come ever closer without arriving.
  // Within these limits, the rest is done in one go.
  const bool arrives =
      Distance(turned_, turn) < 0.5f && Distance(moved_, move) < 0.001f && std::abs(share_ - Share()) < 0.01f;
  // A frame of 0.018 seconds covers 0.018 / 0.18 * 2 = 0.2 of what is left. From 0.09 seconds on
  // it is the whole way, never more.
  Pose(look, arrives ? 1 : std::min(static_cast<float>(Clock::RealDelta()) / TurnSeconds * 2, 1.0f));
  // Its makers may give it another middle, which moves them: they are looked at again the next time.
  const bool plain = !parts_->empty() && !parts_->front().moves;
  // Only for parts that CollectParts can find again. Moving pieces are gathered by a quiet Refresh
  // alone and would be lost here.
  if (plain && turned_ == Vector3{} && moved_ == Vector3{} && push_ == Vector3{}) Rest();
  Glow();
  return holding_ >= 0 || pressed || now < flashUntil_ || !arrives;
}

}  // namespace Quelt::Creator
