/*
 * Puts a chat message on a small plate above its sender's head. Say cleans the text, finds the
 * sender's name plate and gets a bubble beside it from On; Show then fills, colours and sizes the
 * bubble and sets its times. From there OnLateFrame runs it by the clock, fading and scaling it
 * until it switches itself off. Switching on and off hides and restores the name plate, and keeps
 * up the shared list of visible bubbles by which Near ranks them and IsInSight looks for a
 * message.
 */
#include "app/together/chat/QueltChatBubble.h"

#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/panels/SaidLine.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/avatars/TopOfHead.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/Text.h"
#include "engine/animation/Animator.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {

// With the present sizes this is 8.5 + 16.9 + 2 = 27.4 units, the room that the name takes above
// the message.
constexpr float NameHeight = QueltChatBubble::NameSize * 1.3f,
                AboveText = QueltChatBubble::Pad + NameHeight + QueltChatBubble::LineGap;
PerRun<std::vector<QueltChatBubble*>> shown;

}  // namespace

// The time grows with the length, between 4 and 10 seconds: 50 characters stay for 6.5 seconds, 8
// or fewer for 4, and from 109 on it is 10.
float QueltChatBubble::Lasts(std::string_view message) {
  return std::clamp(3.5f + 0.06f * static_cast<float>(Text::Length(message)), 4.0f, 10.0f);
}

// IsInSight cleans its message in the same way before comparing, so a change here must hold for
// both. The dots come on top of the limit: a long text can end up with 163 characters.
std::string QueltChatBubble::Clean(std::string_view message) {
  const std::string whole = Text::Trim(message);
  if (Text::Length(whole) <= MaxCharacters) return whole;
  return Text::Trim(Text::Cut(whole, MaxCharacters)) + "...";
}

// Does nothing for a sender without an avatar or name plate, or when only blanks were written.
void QueltChatBubble::Say(const RoomPlayer& sender, std::string_view senderName, std::string_view message) {
  const std::string text = Clean(message);
  const PlayerNetworkSetup* body = AvatarOf(&sender);
  Node* plate = body && body->PlayerName_Text ? body->PlayerName_Text->node().parent() : nullptr;
  if (text.empty() || !plate || !plate->parent()) return;
  // The bubble hangs beside the plate, under the same parent. Inside the plate it would vanish
  // with it, since OnEnable switches the plate off.
  On(*plate->parent(), *plate).Show(senderName.empty() ? sender.nickname : senderName, text, sender.local);
}

bool QueltChatBubble::IsInSight(std::string_view senderName, std::string_view message) {
  const std::string text = Clean(message);
  return std::ranges::any_of(*shown, [&](const QueltChatBubble* one) {
    const auto* body = one->node().Above<PlayerNetworkSetup>();
    return body && one->who_->text() == senderName && one->said_->text() == text && one->InSight(body->node());
  });
}

// True only if the whole bubble is on the screen, not just a part of it. Near comes into it
// because a bubble outside the nearest few is active but has alpha 0. In a headset the answer is
// no.
bool QueltChatBubble::InSight(const Node& body) const {
  constexpr float Farthest = 10;  // metres
  const Camera* eye = QueltViewer::Camera();
  if (!eye || DeviceManager::IsHeadset() || !Near()) return false;
  const Vector3 from = eye->node().position(), at = node().position();
  const std::optional<Rect> area = ClearOfCards::AreaOf(*node().Get<Box>(), *eye);
  return area && area->x >= 0 && area->right() <= 1 && area->y >= 0 && area->top() <= 1 &&
         Distance(from, at) < Farthest && ClearOfCards::ShowsRoom(*area) && QueltSight::Line(from, at, &body);
}

// From far away its letters stay as large as others on the screen.
float QueltChatBubble::Growth() const {
  // The least height of the letters, in units of the screen's area, and the most by which a bubble
  // may grow to reach it.
  constexpr float Letters = 18, OnPhones = 25, Most = 5;
  const Camera* eye = QueltViewer::Camera();
  if (!eye || DeviceManager::IsHeadset()) return 1;
  const float away = eye->ToScreen(node().position()).z;
  // Behind the camera or level with it there is no height on the screen to compute, and the
  // division below would fail.
  if (away <= 0) return 1;
  const float share = (DeviceManager::IsMobile() ? OnPhones : Letters) / ScreenPlaces::AreaOfShare({0, 0, 1, 1}).height;
  // The share of the view's height that the letters fill at this distance without growth. It takes
  // the parent's scale, as the bubble's own already holds the growth of the last frame.
  const float seen =
      TextSize * node().parent()->worldScale().y / (2 * away * std::tan(eye->fieldOfView * ToRadians / 2));
  // If letters should fill 0.02 of the height and fill 0.01, the bubble doubles; at 0.002 it would
  // need 10 and gets 5. Close by it stays at 1 and never shrinks.
  return seen > 0 ? std::clamp(share / seen, 1.0f, Most) : 1;
}

// A board has one bubble, found by its name and used again, so a new message replaces the one
// before.
QueltChatBubble& QueltChatBubble::On(Node& board, Node& plate) {
  if (Node* known = board.Child("ChatBubble")) return *known->Get<QueltChatBubble>();
  Box& box = Factory::Rect(board, "ChatBubble");
  box.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, TailSize});
  // Show takes an inactive bubble as one that must start at alpha 0, and switches it on when it is
  // filled.
  box.node().SetActive(false);
  Factory::Size(box).SetIgnored(true);
  Group& fade = box.node().Add<Group>();
  fade.SetInteractable(false);
  fade.SetBlocksHits(false);
  Image& body = Factory::Rect(box, "Body").node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  body.SetSprite(QueltSprites::Rounded(12)).SetMode(Image::Mode::Sliced);
  Factory::Stretch(body.box());
  PlateTail& tail = PlateTail::On(body.node(), {.foot = 16, .length = TailSize, .corner = 12}, {1, 1, 1, 1});
  auto text = [&](std::string name, TextRole role, float size) -> Label& {
    Label& label = Factory::Text(body, std::move(name), role, "", "", Align::MiddleCenter);
    // The theme must leave these labels alone: Show gives them their colours, and the bubble's
    // measures count on the sizes set here.
    auto& themed = *label.node().Get<QueltThemedText>();
    themed.manageColor = false;
    themed.keepAuthoredSize = true;
    return label.SetTags(false).SetSize(size);
  };
  Label& who = text("Name", TextRole::Overline, NameSize);
  who.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  who.box()
      .SetAnchors({0, 1}, {1, 1})
      .SetPivot({0.5f, 1})
      .SetAnchoredPosition({0, -Pad})
      .SetSizeDelta({-2 * Pad, NameHeight});
  Label& said = text("Message", TextRole::Body, TextSize);
  said.SetWrap(true);
  // These margins belong to the sums in Show, which adds 2 * Pad to the width of the text, and
  // AboveText and Pad to its height.
  said.box().Fill(Pad, Pad, Pad, AboveText);
  return box.node().Add<QueltChatBubble>([&](QueltChatBubble& made) {
    made.plate_ = plate;
    made.body_ = body;
    made.tail_ = tail;
    made.who_ = who;
    made.said_ = said;
    made.fade_ = fade;
  });
}

void QueltChatBubble::Show(std::string_view name, std::string_view message, bool own) {
  const auto colour = [&](ColorRole role) { return QueltPaper::At(node(), role); };
  // What others write looks like what characters say.
  using Creator::SaidLine;
  const Color fill = own ? colour(ColorRole::Accent) : SaidLine::Paper,
              ink = own ? colour(ColorRole::TextOnAccent) : SaidLine::Ink;
  body_->SetColor(fill);
  tail_->SetColor(fill);
  said_->SetColor(ink);
  who_->SetColor(own ? ink.WithAlpha(0.85f) : SaidLine::NameInk);
  who_->SetText(name);
  said_->SetText(message);
  // The message decides the side for the name too, so that both begin at the same edge.
  const AlignX side = QueltChatWords::ReadsRightToLeft(message) ? AlignX::Right : AlignX::Left;
  who_->SetAlign(side, AlignY::Middle);
  said_->SetAlign(side, AlignY::Middle);
  // Text may be 231 - 17 = 214 units wide before it wraps. A widest line of 100 gives a bubble of
  // 117; one of 20 would give 37 and is raised to 53. The height is measured last, because it
  // depends on how the text wraps in the final width.
  constexpr float Within = MaxWidth - 2 * Pad;
  const float wanted = std::max(who_->Preferred().x, said_->Preferred(Within).x),
              width = std::clamp(std::ceil(wanted) + 2 * Pad, MinWidth, MaxWidth),
              height = said_->Preferred(width - 2 * Pad).y + AboveText + Pad;
  node().Get<Box>()->SetSize({width, height});
  // The times must be set before the bubble is on, or OnLateFrame could find the old end and
  // switch it off again. A message that comes while another is up starts them anew, and with them
  // the fade.
  shownAt_ = Clock::RealTime();
  until_ = shownAt_ + Lasts(message);
  if (!node().active()) fade_->SetAlpha(0);
  node().SetActive(true);
  node().SetLocalScale(One * Growth());
}

void QueltChatBubble::OnEnable() {
  shown->push_back(this);
  if (plate_) plate_->SetActive(false);
}

// The list holds plain pointers, so a bubble must leave it here.
void QueltChatBubble::OnDisable() {
  std::erase(*shown, this);
  if (plate_) plate_->SetActive(true);
}

// Counts the bubbles that are closer to the camera. At 2, 4, 5 and 9 metres the last has three
// before it and stays hidden. Equal distances don't count against each other, so a tie can let
// more through.
bool QueltChatBubble::Near() const {
  if (shown->size() <= MostSeen) return true;
  const Camera* eye = Camera::Main();
  if (!eye) return true;
  const Vector3 from = eye->node().position();
  const float own = Distance(from, node().position());
  return std::ranges::count_if(*shown, [&](const QueltChatBubble* other) {
           return Distance(from, other->node().position()) < own;
         }) < static_cast<ptrdiff_t>(MostSeen);
}

void QueltChatBubble::OnLateFrame() {
  const double now = Clock::RealTime();
  // Switching off runs OnDisable, which brings the name plate back.
  if (now >= until_ + FadeOut) return node().SetActive(false);
  const float in = Clamp01(static_cast<float>(now - shownAt_) / FadeIn),
              out = Clamp01(static_cast<float>(now - until_) / FadeOut);
  // The smaller of the two fades counts: alpha is 0.5 at 0.09 seconds after the start, and again
  // at 0.225 seconds after until_. A hidden bubble keeps its time running and can appear midway
  // when others go.
  fade_->SetAlpha(Near() ? std::min(in, 1 - out) : 0);
  // It swells from 0.85 of its size to the full one, fast at first: halfway through the fade it is
  // at 0.9625. Growth is worked out anew here because the camera and the speaker move.
  node().SetLocalScale(One * (Growth() * (0.85f + 0.15f * (1 - (1 - in) * (1 - in)))));
  // It may have moved aside, out from under a panel.
  const auto* person = node().Above<PlayerNetworkSetup>();
  if (const std::optional<Vector3> head = person ? TopOfHead::Of(person->node().Get<Animator>()) : std::nullopt)
    tail_->PointAt(*head);
}

}  // namespace Quelt::UI
