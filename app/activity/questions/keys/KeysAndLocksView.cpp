/*
 * Plays the keys and locks question: a learner presses a key to take it in hand, then a lock to
 * hang it there. BuildPlayer prepares the words, and Build restores pairs, mistakes and the held
 * key before it makes the buttons. The view works on its own copies of these, and the press
 * handlers write them back to the state. Repaint then derives the look of keys and locks from
 * them. In instant mode TryKey checks a key at once and sends the answer when the last lock opens;
 * otherwise the confirm button sends it once every lock has a key.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/activity/questions/keys/KeysAndLocks.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/widgets/QueltEffects.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

// The keys above, and the locks that they hang on.

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltIconSprites;

class KeysAndLocks::KeyTargetPulse final : public Component {
 public:
  Ref<::Group> group;
  void OnCreate() override { group = node().Need<::Group>(); }
  void OnFrame() override {
    // The sine is moved into 0 to 1, so the alpha below runs from 0.45 to 1. With reduced motion
    // the wave stays at 1 and the frame is steady.
    const double wave = UI::QueltMotion::Reduced() ? 1 : std::sin(Clock::RealTime() * 5) * 0.5 + 0.5;
    group->SetAlpha(static_cast<float>(wave * 0.55 + 0.45));
  }
};

namespace {

class KeysView final : public Component {
 public:
  Own<QuizPlayContext> context;
  QuizWords keys, locks;

  void Build(Node& parent);

 private:
  struct LockLook {
    Ref<QueltButton> button;
    Ref<Image> icon;
    Ref<Node> target, chip;
    Ref<Label> hung;
  };

  Json& State() { return *context->state; }
  std::string HungOn(const std::string& lock) const { return TextOf(pairs_, lock); }
  int Hung() const {
    return static_cast<int>(
        std::ranges::count_if(locks, [&](const QuizWord& lock) { return !HungOn(lock.Id()).empty(); }));
  }
  bool Complete() const { return Hung() == static_cast<int>(locks.size()); }
  Json Answer() const { return {{"pairs", pairs_}, {"mistakes", mistakes_}}; }
  const QuizWord* Key(const std::string& id) const {
    auto found = std::ranges::find_if(keys, [&](const QuizWord& key) { return key.Id() == id; });
    return found == keys.end() ? nullptr : &*found;
  }

  void BuildKeys(Node& parent);
  void BuildLock(Node& column, int index);
  void ShowKey(size_t index);
  void ShowLock(size_t index);
  void Repaint();
  void PressKey(size_t index);
  void PressLock(size_t index);
  void TryKey(size_t index);
  void Changed();

  bool instant_ = true, reuse_ = false;
  // From lock id to key id. A lock without an entry is empty, and HungOn gives "" for it.
  Json pairs_ = Json::object();
  // The id of the key in hand; empty if there is none.
  std::string held_;
  int mistakes_ = 0;
  // In the order of keys, as lockLooks_ is in the order of locks. One index serves both the words
  // and their controls.
  std::vector<Ref<QueltButton>> keyButtons_;
  std::vector<LockLook> lockLooks_;
  Ref<QueltButton> confirm_;
};

void KeysView::Build(Node& parent) {
  instant_ = KeysAndLocks::Instant(context->item);
  reuse_ = KeysAndLocks::Reuse(context->item);
  const Json& pairs = PartOf(context->reveal ? context->given : State(), "pairs");
  // Anything but an object is left out, so pairs_ stays an object that can be erased from and
  // written by id.
  if (pairs.is_object()) pairs_ = Json(pairs);
  if (!context->reveal) {
    // In reveal neither mistakes nor a held key are restored, so no key looks selected there.
    mistakes_ = std::max(IntOf(State(), "mistakes"), 0);
    held_ = TextOf(State(), "holding");
    CreatorUI::Words(parent, QueltLoc::GetIn(context->language, instant_ ? "quiz.keys.how.instant" : "quiz.keys.how"),
                     TextRole::BodySmall, ColorRole::TextSecondary)
        .SetWrap(true);
  }
  BuildKeys(parent);
  Box& column = CreatorUI::Column(parent, "Locks", 10);
  for (size_t i = 0; i < locks.size(); ++i) BuildLock(column, static_cast<int>(i));
  if (!instant_) {
    confirm_ = QuestionTypes::Confirm(
        parent, *context, [self = Ref<KeysView>(*this)] { return self ? self->Answer() : Json(); },
        [self = Ref<KeysView>(*this)] { return self && self->Complete(); });
  }
  // Waits until the buttons and the confirm button exist, as it reads keyButtons_ and lockLooks_
  // for every index.
  Repaint();
}

void KeysView::BuildKeys(Node& parent) {
  size_t length = 0;
  for (const QuizWord& key : keys) length += Text::Length(QuestionTypes::Say(key.text, context->language));
  constexpr float Least = 170;  // narrower, long words would break
  const bool narrow = context->width < Least * static_cast<float>(keys.size());
  // One or two keys stay in a row. Three go into the grid of two columns if the width is below 3 *
  // 170 = 510, or if their texts together have more than 80 characters on a wide view or 50 on
  // another.
  const bool grid = keys.size() > 2 && (narrow || length > (context->Wide() ? 80 : 50));
  Box& area = grid ? CreatorUI::Grid(parent, "Keys", {(context->width - 10) / 2, 52}, 10)
                   : CreatorUI::Row(parent, "Keys", 10, 52);
  if (grid)
    area.node().Get<GridLayout>()->SetColumns(2);
  else
    area.node().Get<RowLayout>()->SetExpand(true, false);
  for (const QuizWord& key : keys) {
    QueltButton& button = Factory::Button(area, "Key_" + key.Id(), "", ButtonVariant::Secondary, ControlSize::Large);
    Factory::FillWidth(button);
    Factory::Size(button, 0, 52, 1).SetMinHeight(52).SetMinWidth(0);
    ::Label& label = *button.label;
    label.SetTags(false).SetText(QuestionTypes::Say(key.text, context->language));
    QuizLook::Words(label, 16);
    label.SetAlign(AlignX::Center, AlignY::Middle);
    // Added after the label, then moved to the front of the button's children.
    CreatorUI::Icon(button.node(), "key", 20, ColorRole::Accent).node().SetIndex(0);
    // Taken before the button is added, so it is the position of both this key and its button.
    const size_t index = keyButtons_.size();
    QuestionTypes::LetAnswer(button, *context, {.press = {this, [this, index] { PressKey(index); }}, .lights = false});
    keyButtons_.push_back(button);
  }
}

void KeysView::BuildLock(Node& column, int index) {
  const QuizWord& lock = locks[static_cast<size_t>(index)];
  QuestionTypes::AnswerLook look{.voice = &lock, .badge = " ", .lights = false};
  // In reveal no handler is set, so a press can't change the pairs.
  if (!context->reveal) look.press = {this, [this, index] { PressLock(static_cast<size_t>(index)); }};
  QueltButton& button =
      QuestionTypes::AnswerButton(column, index, QuestionTypes::Say(lock.text, context->language), *context, look);
  if (context->reveal) button.node().Need<Group>().SetAlpha(1);  // all of them are marked
  LockLook made;
  made.button = button;

  // The icon is centred in the badge if the button has one, and otherwise in the button itself.
  Node* badge = button.node().Child("Badge");
  Image& icon = CreatorUI::Icon(badge ? *badge : button.node(), "lock", 22, ColorRole::TextSecondary);
  CreatorUI::Loose(icon.node());
  icon.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetSizeDelta({22, 22}).SetAnchoredPosition({0, 0});
  made.icon = icon;

  // A frame over the whole button that ignores the pointer, so presses still reach the lock. It
  // stays hidden until ShowLock finds a key in hand and this lock empty.
  Box& target = Factory::Rect(button.node(), "Target");
  CreatorUI::Loose(target.node());
  target.Fill();
  Image& frame = target.node().Add<Image>();
  frame.SetSprite(UI::QueltSprites::RoundedOutline(10, 2)).SetMode(Image::Mode::Sliced);
  frame.SetColor(CreatorUI::Alpha(UI::QueltPaper::At(button.node(), ColorRole::Accent), 0.7f));
  frame.pointerTarget = false;
  target.node().Add<KeysAndLocks::KeyTargetPulse>();
  target.node().SetActive(false);
  made.target = target.node();

  // The label for the key that hangs here. ShowLock fills it and hides it while there is no key to
  // show.
  Image& chip = Factory::Panel(button.node(), "Hung", ColorRole::SurfaceSunken, 14);
  chip.pointerTarget = false;
  Factory::Row(chip.node(), 6, {10, 12, 4, 4});
  Factory::Size(chip.node(), -1, 30, 0, 0);
  CreatorUI::Icon(chip.node(), "key", 16, ColorRole::Accent);
  made.hung = CreatorUI::Words(chip.node(), "", TextRole::BodySmall);
  made.hung->SetWrap(false);
  made.chip = chip.node();
  lockLooks_.push_back(std::move(made));
}

void KeysView::ShowKey(size_t index) {
  const std::string id = keys[index].Id();
  const bool used =
      !reuse_ && std::ranges::any_of(locks, [&](const QuizWord& lock) { return HungOn(lock.Id()) == id; });
  // A used key fades and can't be pressed in instant mode, where it hangs for good. With a confirm
  // button it stays usable, since the learner may still move it to another lock.
  const bool dimmed = used && (instant_ || context->reveal);
  QueltButton& button = *keyButtons_[index];
  QuizLook::Set(button, !held_.empty() && id == held_ ? QuizLook::Selected : QuizLook::Rest);
  Group& group = button.node().Need<Group>();
  group.SetAlpha(dimmed ? 0.35f : 1);
  group.SetBlocksHits(!dimmed && !context->reveal);
  button.forKeys = !dimmed && !context->reveal;
}

void KeysView::ShowLock(size_t index) {
  const QuizWord& lock = locks[index];
  const LockLook& look = lockLooks_[index];
  const std::string hung = HungOn(lock.Id());
  const bool open = !hung.empty();
  // Three cases: right, wrong, or no verdict yet. In reveal an empty lock counts as wrong. In
  // instant mode an open lock is marked right without a comparison, because TryKey hangs nothing
  // but the matching key.
  std::optional<bool> mark;
  if (context->reveal)
    mark = open && lock.group == hung;
  else if (instant_ && open)
    mark = true;
  QuizLook::Set(*look.button, mark   ? (*mark ? QuizLook::Right : QuizLook::Wrong)
                              : open ? QuizLook::Selected
                                     : QuizLook::Rest);
  look.target->SetActive(!held_.empty() && !open && !context->reveal);
  // True just for a verdict of wrong. Without a verdict the comparison gives false.
  const bool wrong = mark == false;
  QueltIconSprites::Set(look.icon.Get(), open && !wrong ? "lock_open" : "lock");
  look.icon->SetColor(UI::QueltPaper::At(node(), !open && !wrong ? ColorRole::TextSecondary : ColorRole::TextOnAccent));
  // The learner's own key comes first, even a wrong one. A lock left empty shows its right key in
  // reveal if showRight is set, and otherwise no chip.
  const QuizWord* key = Key(open                                    ? hung
                            : context->reveal && context->showRight ? lock.group.value_or("")
                                                                    : std::string());
  look.chip->SetActive(key);
  if (key) look.hung->SetText(QuestionTypes::Say(key->text, context->language));
}

void KeysView::Repaint() {
  for (size_t i = 0; i < keys.size(); ++i) ShowKey(i);
  for (size_t i = 0; i < locks.size(); ++i) ShowLock(i);
  context->Hint(context->reveal
                    ? std::string()
                    : QueltLoc::GetIn(context->language, instant_ ? "quiz.keys.count.instant" : "quiz.keys.count",
                                      {Hung(), static_cast<int>(locks.size()), mistakes_}));
  QuestionTypes::Ready(confirm_.Get(), Complete());
}

void KeysView::PressKey(size_t index) {
  const std::string id = keys[index].Id();
  // A second press on the same key puts it down; a press on another one swaps it. The state gets
  // null for an empty hand.
  held_ = held_ == id ? std::string() : id;
  State()["holding"] = held_.empty() ? Json() : Json(held_);
  if (!held_.empty()) UI::QueltPop::On(keyButtons_[index]->node(), 0.08f);
  Repaint();
}

void KeysView::PressLock(size_t index) {
  const std::string id = locks[index].Id();
  const bool open = !HungOn(id).empty();
  if (instant_) {
    // In instant mode an open lock is final: it can't be emptied or tried again.
    if (!held_.empty() && !open) TryKey(index);
    return;
  }
  // With an empty hand, a press takes the key off the lock again.
  if (held_.empty()) {
    if (!open) return;
    pairs_.erase(id);
    return Changed();
  }
  // Without reuse a key hangs on one lock at most. If k1 hangs on l1 and is then put on l2, l1
  // loses it here. Whatever hung on l2 is replaced below.
  if (!reuse_) {
    for (const QuizWord& lock : locks) {
      if (HungOn(lock.Id()) == held_) pairs_.erase(lock.Id());
    }
  }
  pairs_[id] = held_;
  held_.clear();
  Changed();
}

void KeysView::TryKey(size_t index) {
  QueltButton& button = *lockLooks_[index].button;
  // A wrong try is counted and saved, but the key stays in hand and the lock stays empty, so the
  // learner can go straight to another lock.
  if (locks[index].group != held_) {
    State()["mistakes"] = ++mistakes_;
    UI::QueltMotion::Nudge(button.node().Get<Box>());
    Repaint();
    // Started after Repaint, which sets the look of the button anew.
    UI::QueltFlash::On(button.node(), CreatorUI::Alpha(UI::QueltPaper::At(button.node(), ColorRole::Danger), 0.4f),
                       0.7f);
    return;
  }
  // Stored before the hand is cleared, as held_ is the only place that has the id.
  pairs_[locks[index].Id()] = held_;
  held_.clear();
  UI::QueltPop::On(button.node(), 0.04f);
  Changed();
  // Comes after Changed, so the state already holds the last pair when the answer goes. Two locks
  // opened with one wrong try send both pairs and 1 mistake, which Grade turns into 2 / 3.
  if (Complete()) context->Answer(Answer());
}

// Writes the pairs and the hand to the state before the repaint and the notice, so a listener that
// reads the state finds the new values.
void KeysView::Changed() {
  State()["pairs"] = pairs_;
  State()["holding"] = held_.empty() ? Json() : Json(held_);
  Repaint();
  context->Changed();
}

}  // namespace

void KeysAndLocks::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  QuizWords keys = Keys(context.item);
  const QuizWords locks = Locks(context.item);
  // Numbers come from the creator's order, before InOrder is applied, so a blank second key is
  // number 2 here as in the editor's list, wherever it ends up on screen. The name goes into this
  // copy of the keys, not into the item.
  for (size_t i = 0; i < keys.size(); ++i) {  // a lock may need one without a name
    if (keys[i].IsBlank() && std::ranges::find(locks, keys[i].id, &QuizWord::group) != locks.end())
      keys[i].text.Set(context.language,
                       QueltLoc::GetIn(context.language, "quiz.keys.keyN", {static_cast<int>(i) + 1}));
  }
  Box& column = CreatorUI::Column(parent, "KeysAndLocks", 14);
  column.node()
      .Add<KeysView>([&](KeysView& made) {
        made.context = Own(&context);
        // The keys go through InOrder, while the locks keep the order of the item.
        made.keys = InOrder(context, keys);
        made.locks = QuizWords(locks);
      })
      .Build(column);
}

}  // namespace Quelt::Creator
