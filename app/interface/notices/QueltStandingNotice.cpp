/*
 * Shows signs that stay until they are lowered, one for each key, on an overlay that is built at
 * first need and then kept. `Raise` builds or rewrites a sign, `Progress` and `Press` add to one
 * that is there, and `Lower` takes it away and hides the overlay after the last. Signs raised with
 * a function are asked for their words again when `QueltLoc` changes. Two components for older
 * labels follow: one lays a label on a pill that fades with its text, the other hides a label
 * without words. Both rest until the label is rewritten.
 */
#include "app/interface/notices/QueltStandingNotice.h"

#include <cmath>

#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/NewsPlate.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltOverlay.h"
#include "base/Numbers.h"
#include "base/Only.h"
#include "base/Text.h"
#include "engine/interface/controls/Control.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

namespace {
Only<QueltStandingNotice> instance;
using Factory = QueltUIFactory;

constexpr float BelowBars = 100, Between = 12, Larger = 1.25f;  // the last on phones

Color ColorOf(ColorRole role, Color plain) {
  QueltTheme* theme = QueltThemes::Current();
  return theme ? theme->Resolve(role) : plain;
}
// Cold air that comes in from all four sides.
void AddColdEdges(Node& parent) {
  constexpr float Deep = 90;
  const Color cold = ColorOf(ColorRole::Info, {0.35f, 0.7f, 1, 1}), clear = cold.WithAlpha(0);
  for (const bool upright : {false, true}) {
    for (const float side : {0.0f, 1.0f}) {
      Box& box = Factory::Rect(parent, "Side");
      // Anchor and pivot lie on the same side, so each strip reaches 90 units inwards from its
      // edge and spans the whole length of it.
      box.SetAnchors(upright ? Vector2{0, side} : Vector2{side, 0}, upright ? Vector2{1, side} : Vector2{side, 1})
          .SetPivot({upright ? 0.5f : side, upright ? side : 0.5f})
          .SetSizeDelta(upright ? Vector2{0, Deep} : Vector2{Deep, 0})
          .SetAnchoredPosition({});
      box.node().Add<Gradient>([&](Gradient& air) {
        air.pointerTarget = false;
        // On the far side the two colours change places, so that the cold end is at the rim on all
        // four.
        air.SetFrom(side > 0 ? clear : cold, upright);
        air.SetColor(side > 0 ? cold : clear);
      });
    }
  }
}
float LargeRadius() {
  QueltTheme* theme = QueltThemes::Current();
  return theme ? theme->metrics.radiusLarge : 16;
}
}  // namespace

QueltStandingNotice& QueltStandingNotice::Ensure() {
  if (instance.Get()) return *instance.Get();
  Node& root = MakeOverlay("QueltStandingNotice", 29000).node();
  // Hidden at first, since `Press` may call this before any sign has been raised.
  root.SetActive(false);
  QueltStandingNotice& notice = root.Add<QueltStandingNotice>();
  // The pointer passes through the whole overlay until `Press` gives a sign a button.
  notice.group_ = root.Add<Group>([](Group& group) { group.SetBlocksHits(false); });
  Box& edge = Factory::Rect(root, "Edge");
  Factory::Stretch(edge);
  notice.vignette_ = edge.node().Add<Image>([](Image& image) { image.SetEnabled(false); });  // only its edges show
  // `OnFrame` lets the edges pulse through this group, apart from the one that fades the whole
  // overlay in.
  edge.node().Add<Group>();
  AddColdEdges(edge.node());
  Box& stack = Factory::Rect(root, "Signs");
  stack.SetSize(0, 760);
  if (DeviceManager::IsMobile()) stack.node().SetLocalScale(One * Larger);
  Factory::Column(stack.node(), Between, {}, Align::UpperCenter).SetExpand(false, false).SetControl(false, false);
  stack.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  notice.stack_ = stack.node();
  // The size comes from a function, because signs come and go while this entry stays.
  ScreenPieces::Add(stack, {.rank = ScreenRank::Standing,
                            .spots = {{.corner = {0.5f, 1}, .inwards = {0, BelowBars}, .aside = 600, .down = 300}},
                            .covers = true,
                            .forms = {[&notice](std::vector<Vector2>& sizes) { notice.Measure(sizes); }}});
  QueltLoc::Changed().Listen(&notice, &QueltStandingNotice::SayAgain);
  instance = notice;
  return notice;
}

QueltStandingNotice::Sign QueltStandingNotice::Build(char32_t glyph, ColorRole tint) {
  Box& pill = Factory::Rect(*stack_, "Sign");
  NewsPlate::Under(pill).pointerTarget = false;
  const bool large = DeviceManager::IsHeadset();  // its letters are
  Factory::Size(pill, -1, large ? 72 : 56);
  pill.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  Factory::Row(pill, 12, {12, 20, 0, 0}, Align::MiddleCenter);
  Factory::Size(Factory::Icon(NewsPlate::Sign(pill, tint), "Icon", glyph, 24, tint), 26, 26);
  Node& words = Factory::Rect(pill, "Words");
  Factory::Column(words, 0);
  auto line = [&](std::string name, TextRole role, float height) -> Label& {
    Label& label = Factory::Text(words, std::move(name), role, "", "", Align::MiddleLeft);
    Factory::Size(label.SetWrap(false).SetTags(false).node(), -1, large ? -1 : height);
    return label;
  };
  Sign sign{.pill = pill};
  sign.title = line("Title", TextRole::BodyStrong, 22);
  sign.detail = line("Detail", TextRole::Caption, 18);
  sign.detail->node().Get<QueltThemedText>()->SetColor(ColorRole::TextSecondary);
  return sign;
}

// In a headset there is no edge of a screen.
void QueltStandingNotice::ShowEdge(bool cold) {
  // `OnFrame` reads this as well, and leaves the pulse out while it is false.
  cold_ = cold && !DeviceManager::IsHeadset();
  vignette_->node().SetActive(cold_);
}

void QueltStandingNotice::Raise(std::string_view key, char32_t glyph, std::string_view title, std::string_view detail,
                                ColorRole tint, bool edge) {
  QueltStandingNotice& notice = Ensure();
  Sign& sign = notice.signs_[std::string(key)];
  // Ground and tint are settled when the sign is built; raising the same key again changes only
  // its icon and words.
  if (!sign.pill) sign = notice.Build(glyph, tint);
  std::string icon;
  Text::Add(icon, glyph);
  // The path rests on the names given in `NewsPlate::Sign` and `Build`: whoever renames one has to
  // change it here.
  sign.pill->node().Child("Accent/Icon")->Get<Label>()->SetText(icon);
  // Forgets the function of an earlier call, or `SayAgain` would write its words over these.
  sign.say = nullptr;
  Write(sign, title, detail);
  notice.node().SetActive(true);
  // The frozen sign keeps the edge cold whichever key is raised. An edge that another key asks for
  // lasts only until the next `Raise` or `Lower`, as both decide it anew.
  notice.ShowEdge(edge || notice.signs_.contains(Frozen));
}

void QueltStandingNotice::Write(const Sign& sign, std::string_view title, std::string_view detail) {
  sign.title->SetText(title);
  sign.detail->SetText(detail);
  // A sign without a detail shows its title alone, with no empty line below it.
  sign.detail->node().SetActive(!detail.empty());
}

void QueltStandingNotice::Raise(std::string_view key, char32_t glyph, std::function<Words()> say, ColorRole tint,
                                bool edge) {
  const Words words = say();
  Raise(key, glyph, words.title, words.detail, tint, edge);
  // Kept only now, because the call above clears `say`. That call has also made sure of the entry.
  Ensure().signs_[std::string(key)].say = std::move(say);
}

void QueltStandingNotice::SayAgain() {
  for (const auto& [key, sign] : signs_) {
    // Signs raised with plain words have nothing to ask and keep them until somebody raises them
    // again.
    if (!sign.say || !sign.pill) continue;
    const Words words = sign.say();
    Write(sign, words.title, words.detail);
  }
}

void QueltStandingNotice::Lower(std::string_view key) {
  if (!instance.Get()) return;
  QueltStandingNotice& notice = *instance.Get();
  if (auto found = notice.signs_.find(key); found != notice.signs_.end()) {
    if (found->second.pill) {
      // Hidden first, so that it is out of sight however long `Destroy` takes.
      found->second.pill->node().SetActive(false);
      Destroy(found->second.pill->node());
    }
    notice.signs_.erase(found);
  }
  // Asked after the sign has left the map, so that its own button no longer counts. The pointer
  // passes through again unless another sign can still be pressed.
  notice.group_->SetBlocksHits(std::ranges::any_of(notice.signs_, [](const auto& one) {
    return one.second.pill && one.second.pill->node().template Get<Button>();
  }));
  notice.ShowEdge(notice.signs_.contains(Frozen));
  if (notice.signs_.empty()) notice.node().SetActive(false);
}

void QueltStandingNotice::Press(std::string_view key, Action<> press) {
  QueltStandingNotice& notice = Ensure();
  const auto found = notice.signs_.find(key);
  // The sign has to be raised before; otherwise the action is dropped.
  if (found == notice.signs_.end() || !found->second.pill) return;
  Node& pill = found->second.pill->node();
  // A sign takes one action only: the first stays, and later ones are ignored until it has been
  // lowered and raised again.
  if (pill.Get<Button>()) return;
  notice.group_->SetBlocksHits(true);  // nothing else of them meets the pointer
  Image& ground = *pill.Child("Plate")->Get<Image>();
  // `Build` made the plate deaf to the pointer, and the button needs it as its target.
  ground.pointerTarget = true;
  pill.Add<Button>([&](Button& button) {
        button.target = ground;
        button.tinted = false;
      })
      .clicked.Listen(std::move(press));
}

// As wide as the widest of them: something may stand beside them.
void QueltStandingNotice::Measure(std::vector<Vector2>& sizes) const {
  // Signs 300 and 420 wide give a width of 420, with the height of the whole stack. Without any
  // sign nothing is added to `sizes`.
  Vector2 size{0, stack_->Get<Box>()->height()};
  for (const auto& [key, sign] : signs_) {
    if (sign.pill) size.x = std::max(size.x, sign.pill->width());
  }
  if (size.x > 0) sizes.push_back(size);
}

float QueltStandingNotice::Reach() {
  if (!instance || !instance->node().shown()) return 0;
  // The box knows nothing of its own scale, so it is multiplied in: a stack 100 high reaches 125 +
  // 12 = 137 at the larger scale of phones, and 112 elsewhere.
  return instance->stack_->Get<Box>()->height() * instance->stack_->localScale().y + Between;
}

void QueltStandingNotice::Progress(std::string_view key, float through) {
  if (!instance.Get()) return;
  auto found = instance->signs_.find(key);
  if (found == instance->signs_.end() || !found->second.pill) return;
  Sign& sign = found->second;
  // Below zero nobody knows the share, so the bar goes; the next known share makes a new one.
  if (through < 0) {
    if (sign.bar) DestroyNow(sign.bar->node());
    return;
  }
  if (!sign.bar) {
    sign.bar = ProgressBar::Add(sign.pill->node(), "Track");
    // Left out of the row's layout, so that it doesn't stand beside the words: its anchors stretch
    // it along the foot of the pill, 16 in from either side and 6 up.
    Factory::Size(*sign.bar).SetIgnored(true);
    constexpr float Beside = 16, Below = 6;
    Box& box = *sign.bar->node().Get<Box>();
    box.SetAnchors({0, 0}, {1, 0}).SetOffsetMin({Beside, Below}).SetOffsetMax({-Beside, Below + ProgressBar::Thick});
    // The last figure is 0 in `Build`; the 10 keeps the words clear of the bar.
    sign.pill->node().Get<RowLayout>()->SetPadding({12, 20, 0, 10});
  }
  sign.bar->Set(through);
}

void QueltStandingNotice::OnFrame() {
  shown_ += Clock::RealDelta();
  // Full after a third of a second; after 0.2 seconds it is 0.6.
  group_->SetAlpha(std::min(1.0f, 3 * shown_));
  // Hides the stack and not this component's own node, so that these calls go on and can show it
  // again after the film.
  stack_->SetActive(!(*ScreenNews::FilmPlays)());
  if (!cold_) return;
  // Swells about every 2.9 seconds, which moves the alpha below between 0.5 and 0.65. With reduced
  // motion it rests at 0.5.
  float pulse = QueltMotion::Reduced() ? 0 : std::abs(std::sin(1.1f * shown_));
  vignette_->node().Get<Group>()->SetAlpha(0.5f + 0.15f * pulse);
}

// ---- older labels

QueltNoticePill* QueltNoticePill::Wrap(Label* label, Node* under, float scale) {
  if (!label || !under) return nullptr;
  // A pill from an earlier call is used again, so wrapping twice builds no second one; measures
  // and letters are set anew each time.
  Node* pill = under->Child("Notice");
  if (!pill) {
    QueltTheme* theme = QueltThemes::Current();
    // Without a theme this is 0.06 * 500 + 14 = 44, before the scale.
    float radius = Numbers::Round(0.06f * (theme ? theme->metrics.radiusPill : 500)) + 14;
    Image& image = Factory::Panel(*under, "Notice", ColorRole::SurfaceRaised, radius * scale);
    image.pointerTarget = false;
    pill = &image.node();
    Factory::Size(Factory::Outline(*pill, "Edge", ColorRole::Border, LargeRadius() * scale).node()).SetIgnored(true);
  }
  Factory::Row(*pill, 10 * scale, {18 * scale, 20 * scale, 0, 0}, Align::MiddleCenter);
  Factory::Size(*pill).SetIgnored(true);
  pill->Need<ContentFitter>().SetWidth(ContentFitter::Preferred);
  pill->Get<Box>()
      ->SetAnchors({0.5f, 0})
      .SetPivot({0.5f, 0})
      .SetSize(1, 44 * scale)
      .SetAnchoredPosition({0, 26 * scale});

  // Moved only if it lies elsewhere, as it does the first time.
  if (label->node().parent() != pill) label->node().SetParent(pill, Keep::Local);
  label->pointerTarget = false;
  label->SetAutoSize(0, 0)
      .SetSize(15 * scale)
      .SetAlign(AlignX::Center, AlignY::Middle)
      .SetWrap(false)
      .SetLetterSpacing(0);
  // White serves where there is no theme.
  label->SetColor(ColorOf(ColorRole::TextPrimary, {1, 1, 1, 1}));
  if (QueltTheme* theme = QueltThemes::Current(); theme && theme->typography.medium)
    label->SetFont(*theme->typography.medium);
  label->node().SetLocalScale(One);
  Factory::Size(label->node()).SetIgnored(false).SetPreferredHeight(22 * scale);
  QueltNoticePill& made = pill->Need<QueltNoticePill>();
  made.label = Ref<Label>(label);
  return &made;
}

// Begins with no alpha and no size each time it is enabled, so that nothing of the pill shows
// before `OnLateFrame` has found words in the label.
void QueltNoticePill::OnEnable() {
  Group& group = node().Need<Group>();
  group.SetBlocksHits(false);
  group.SetAlpha(0);
  group_ = group;
  shown_ = 0;
  node().SetLocalScale({});
}

void QueltNoticePill::OnLateFrame() {
  if (!label) return;
  // At 6 a second, a whole fade takes a sixth of a second either way.
  float target = Text::IsBlank(label->text()) ? 0 : 1, step = 6 * Clock::RealDelta(), before = shown_;
  shown_ += std::clamp(target - shown_, -step, step);
  group_->SetAlpha(shown_);
  // The scale is set only when the fade crosses the threshold, not in each frame: a pill without
  // words has no size at all.
  if ((before > 0.001f) != (shown_ > 0.001f)) node().SetLocalScale(shown_ > 0.001f ? One : Vector3{});
  // The clamp lets the last step end on the target, so this comparison comes true and the fade can
  // stop.
  if (shown_ != target) return;
  // Nothing has to listen during the fade, as each frame reads the text itself. At rest, only this
  // brings the pill back.
  label->rewritten.Listen(this, &QueltNoticePill::Wake);
  Rest();
}

void QueltSaidBriefly::OnLateFrame() {
  if (!label) return;
  label->rewritten.Listen(this, &QueltSaidBriefly::Wake);
  Rest();
  bool blank = Text::IsBlank(label->text());
  // A label without words gives up its place in the layout as well, not just its letters.
  if (auto* size = label->node().Get<LayoutSize>()) size->SetIgnored(blank);
  label->SetEnabled(!blank);
  QueltTheme* theme = QueltThemes::Current();
  if (blank || !theme) return;
  Color now = label->color();
  // Takes the colour that the label has now as the meaning: more green than red is success, all
  // else danger. {0.2, 0.8, 0.2} becomes success; white, with both equal, becomes danger.
  label->SetColor(now.g > now.r ? theme->palette.success : theme->palette.danger);
}

}  // namespace Quelt::UI
