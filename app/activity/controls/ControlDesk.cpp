/*
 * Keeps the controls of a room in step between its devices. OnCreate ties requests and notices to
 * the controls they name, and hands on changed states. A typed code goes out with AskCode, is
 * judged in Check and comes back as an answer to whoever asked. Each late frame passes on presses,
 * refreshes the controls after a change of content or edit mode, and moves those that Follow has
 * put on the list until they rest.
 */
#include "app/activity/controls/ControlDesk.h"

#include "app/activity/dialogues/DialogueVariables.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/network/hub/ForPeople.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Text.h"
#include "engine/input/Cursor.h"
#include "engine/input/Fingers.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "rooms/AskAgain.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

Only<ControlDesk> desk;

// Wrong codes since the last right one or the last wait, and the real time until which further
// tries are turned down.
struct Attempt {
  int wrong = 0;
  double until = 0;
};
// With the person in the key, one person's wrong codes don't make another wait.
PerRoom<std::map<std::pair<std::string, int>, Attempt>> attempts;  // by the control and who tries

}  // namespace

void ControlDesk::Boot() { desk = Scenes::Kept().Add("QueltControlDesk").Add<ControlDesk>(); }

void ControlDesk::OnCreate() {
  Net::OnRequest(AskTry, this, &ControlDesk::Check, &Net::Anybody);
  Net::OnNotice(
      SayUsed,
      [](RoomPlayer* by, const Use& use) {
        QueltControl* control = QueltControl::Find(use.id);
        if (control && by != Net::Me()) control->Feedback();
      },
      &Net::Anybody);
  Net::OnNotice(
      SayAnswer,
      [](RoomPlayer*, const Answer& answer) {
        if (QueltControl* control = QueltControl::Find(answer.id)) control->Answered(answer.ok, answer.wait);
      },
      &Net::IsDecider);
  // These must stay the names under which RegisterControlBlocks enters the commands, since the
  // check goes by them.
  const auto byScript = [](const RoomPlayer* by) {
    return QueltPlayers::ByScript(by, {"objects_set_state", "objects_set_dial", "objects_allow"});
  };
  Net::OnNotice(
      SayPersonal, [](RoomPlayer*, const Personal& one) { QueltControl::SetMine(one.id, one.state); }, byScript);
  Net::OnNotice(
      SayAllowed, [](RoomPlayer*, const Allowed& one) { QueltControl::HearAllowed(one.id, one.allow); }, byScript);
  for (const char* kind : {SayPersonal, SayAnswer}) Net::KeepUntilHeard(kind);
  ForPeople::HearAgain(SayAllowed);
  states_->Changed.Listen([](const std::string& id, auto&&...) {
    // A state may arrive before its control does; that control gets its look from the refresh in
    // OnLateFrame once the content has changed.
    if (QueltControl* control = QueltControl::Find(id)) control->Refresh();
  });
  // Whoever begins anew finds their own ones as they were at first.
  Net::InRoomChanged->Listen(Action<bool>(this, [this](bool in) {
    if (!in || *Net::Rejoined) return;
    // Differs from the content's version, so the next late frame refreshes the controls.
    content_ = -1;
    // Whose program had ended finds them as they left them.
    const Json left = ReadJson(Net::Info(Net::Me(), QueltControl::PersonalKey)).OrDefault();
    if (!left.is_object()) return;
    for (const auto& one : left.items()) QueltControl::SetMine(one.key(), TextOf(left, one.key()));
  }));
}

void ControlDesk::Follow(QueltControl& control) {
  // Each control is on the list once, or it would advance twice in a frame. Before Boot there is
  // no desk and nothing is followed.
  if (desk && std::ranges::find(desk->moving_, &control, &Ref<QueltControl>::Get) == desk->moving_.end())
    desk->moving_.emplace_back(control);
}

// ---- what is held by a button or a finger on it

bool ControlDesk::HeldDown() {
  // If there is a finger, it alone decides; the mouse counts on desktops.
  if (const Finger* finger = DeviceManager::IsMobile() ? Fingers::Primary() : nullptr) return !finger->ended;
  const Mouse* mouse = DeviceManager::IsDesktop() ? Mouse::Current() : nullptr;
  return mouse && mouse->Held();
}

void ControlDesk::PressThing() {
  const Finger* finger = DeviceManager::IsMobile() ? Fingers::Primary() : nullptr;
  const Mouse* mouse = DeviceManager::IsDesktop() ? Mouse::Current() : nullptr;
  if (!(finger ? finger->began : mouse && mouse->WentDown()) || QueltWorldClicks::Blocked()) return;
  const Vector2 at = finger ? finger->position : Mouse::Pointer();
  // Interface under the pointer keeps the press from the thing behind it, but not while the cursor
  // is locked. What is hit may be a part of the control, so the control is looked for above it.
  const Node* under = !Cursor::Locked() && Hits::First(at) ? nullptr : QueltInteractable::Under(at);
  if (auto* control = under ? under->Above<QueltControl>() : nullptr) control->PressedDown();
}

// Lamps and models may come after the state that they show; and its makers see each thing as they have put it. Of two
// switches for one lamp, the one that changed last still counts, even where it was hidden since.
void ControlDesk::OnLateFrame() {
  PressThing();
  const bool editing = EditMode::IsOn();
  const int content = *RuntimeMadeObject::ContentVersion;
  // If both change in one frame, the second exchange is skipped, and the new content is noticed
  // one frame later with another refresh.
  if (std::exchange(editing_, editing) != editing || std::exchange(content_, content) != content) {
    std::vector<QueltControl*> controls = QueltRecords::All<QueltControl>(QueltControl::Kind);
    std::erase_if(controls, [](const QueltControl* one) { return !one->ActiveAndEnabled() && !one->WasUsed(); });
    // The last to refresh wins a shared lamp. Unused ones come first, then the used ones by time:
    // of two changed at 3 and at 8, the one from 8 has the last word.
    std::ranges::stable_sort(controls, {},
                             [](const QueltControl* one) { return std::pair(one->WasUsed(), one->ChangedAt()); });
    for (QueltControl* control : controls) control->Refresh(true);
  }
  if (moving_.empty()) return;
  // Taken out first, because Advance may call Follow and so add to the list while it is being
  // walked. Those still moving are put back afterwards, without duplicates.
  std::vector<Ref<QueltControl>> moving = std::exchange(moving_, {});
  std::erase_if(moving,
                [](const Ref<QueltControl>& one) { return !one || !one->ActiveAndEnabled() || !one->Advance(); });
  for (const Ref<QueltControl>& one : moving) {
    if (one) Follow(*one);
  }
}

void ControlDesk::TellUse(const QueltControl& control, const std::string& item) {
  if (!Net::Online()) return;
  std::vector<RoomPlayer*> others = Net::Everyone();
  std::erase(others, Net::Me());
  Net::Notice(SayUsed, Use{control.Id(), item.empty() ? std::nullopt : std::optional(item)}, others);
}

// ---- codes

void ControlDesk::AskCode(const QueltControl& control, const std::string& code) {
  Net::Request(AskTry, Code{control.Id(), code});
}

// An empty code is never right, whatever the variable holds.
bool ControlDesk::IsRight(const QueltControl& control, const std::string& typed) {
  const KeypadRules& rules = control.block().keypad;
  const std::string code = Text::Trim(typed);
  if (code.empty()) return false;
  // A variable goes before a stored hash, and its comparison ignores case. A keypad with neither
  // accepts no code.
  if (rules.variable)
    return Text::EqualIgnoringCase(Text::Trim(DialogueVariables::Read(*rules.variable).value_or("")), code);
  return rules.hash && !rules.hash->empty() && KeypadRules::Fingerprint(code) == *rules.hash;
}

void ControlDesk::Check(RoomPlayer* by, const Code& ask) {
  QueltControl* control = QueltControl::Find(ask.id);
  const SceneMaker* maker = SceneMaker::Instance.Get();
  if (!control && maker && !maker->IsSceneFullyLoaded) return AskAgain();  // it is still on its way here
  if (!control || control->block().kind != ControlBlock::Keypad) return;
  Attempt& attempt = (*attempts)[{ask.id, by ? by->person : 0}];
  const double now = Clock::RealTime();
  Answer answer{.id = ask.id};
  // Asked before the code is looked at, so during a wait even the right one is refused, and no try
  // is counted.
  if (now < attempt.until) {
    answer.wait = static_cast<float>(attempt.until - now);
  } else if (IsRight(*control, ask.code)) {
    answer.ok = true;
    attempt = {};
    // A personal keypad leaves the room's state alone; the answer goes just to whoever asked.
    if (!control->block().IsPersonal()) control->SetState(QueltControl::Open);
  } else if (++attempt.wrong >= Tries && control->block().keypad.wait) {
    // The count starts again, so after the wait there are three new tries. A third wrong code at
    // 100 sets the end to 110, and a try at 104 is told to wait 6 seconds.
    attempt = {0, now + Wait};
    answer.wait = Wait;
  }
  if (by || !Net::Online()) Net::Notice(SayAnswer, answer, by);  // not to everybody, if who asked has left meanwhile
}

}  // namespace Quelt::Creator
