#include "app/activity/spots/SpotLabel.h"

#include "app/activity/items/QueltBag.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/people/moving/TalkView.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/CreatorBillboard.h"
#include "app/people/pointing/HeadsInView.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/AlongGround.h"
#include "base/BoxDistance.h"
#include "base/Rects.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using UI::ColorRole, UI::TextRole;

namespace {
constexpr float Height = 60, SignAlone = 0.6f;  // in units; a share of that
constexpr UI::PlateTail::Form Tail{.foot = 20, .length = 18, .corner = 25};
}  // namespace

SpotLabel& SpotLabel::Make(Node& parent, Node& thing) {
  constexpr float Units = 0.0035f, IconSize = 34, Letters = 36;
  Node& node = parent.AddHiddenChild("SpotLabel");
  node.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.textSharpness = 4;
  });
  node.Add<EditExcludeFromBounds>();
  node.Add<CreatorBillboard>([](CreatorBillboard& made) {
    made.outOfFilms = true;
    made.letters = Letters;
  });
  node.Add<UI::QueltPaper>();
  node.Add<UI::ClearOfCards>();
  node.Need<Box>().SetSize({600, Height});
  node.SetLocalScale(One * Units);
  auto& label = node.Add<SpotLabel>();
  Image& plate = UI::QueltUIFactory::Panel(node, "Plate", ColorRole::SurfaceRaised, Height / 2);
  UI::QueltUIFactory::Row(plate, 8, {20, 20, 8, 8}, Align::MiddleCenter);
  plate.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  plate.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  plate.pointerTarget = false;
  label.tail_ = UI::PlateTail::On(plate.node(), Tail, {1, 1, 1, 1});
  label.fade_ = plate.node().Add<Group>([](Group& group) { group.SetAlpha(0); });
  label.icon_ = CreatorUI::Icon(plate, "download", IconSize, ColorRole::TextSecondary);
  Label& words = CreatorUI::Words(plate, "", TextRole::BodyStrong, ColorRole::TextPrimary);
  words.node().Get<UI::QueltThemedText>()->keepAuthoredSize = true;
  words.SetSize(Letters);
  label.thing_ = thing;
  label.plate_ = plate;
  label.words_ = words;
  plate.node().SetActive(false);
  node.SetActive(true);
  return label;
}

// What it steps aside for: heads, and labels that come first, with some air. As shares of the picture.
const std::vector<Rect>& SpotLabel::Taken(const Camera& eye) const {
  constexpr float Air = 0.25f;     // of its height
  static std::vector<Rect> taken;  // its room serves the next look
  taken.clear();
  place_.AddTaken(taken);
  const float air = Air * seen_.height;
  for (Rect& area : taken) area = ShareOf(Grown(area, air), eye.Area());
  std::ranges::copy(HeadsInView::Now(eye), std::back_inserter(taken));
  return taken;
}

// Where the next item would lie must be in the picture: the plate alone would seem to be about something else. At its
// very side, one hardly sees what it is.
bool SpotLabel::IsThingSeen(const Camera& eye) const {
  constexpr float Side = 0.12f, Edge = 0.02f;  // of the picture; the second one more to come in
  const Vector3 middle = area_.center(), top = eye.ToScreen({middle.x, area_.max.y, middle.z});
  const Rect share = ShareOf({top.x, top.y, 0, 0}, eye.Area());
  const float edge = look_ == None ? Edge : 0;
  return top.z > 0 && std::abs(share.x - 0.5f) <= 0.5f - Side - edge && share.y >= edge && share.y <= 1 - edge;
}

bool SpotLabel::IsClose() const {
  constexpr float Close = 2.2f, Sway = 0.4f;  // metres
  const std::optional<Vector3> feet = MyFeet();
  return feet && FlatDistance(NearestIn(area_, *feet), *feet) < Close + (look_ == Words ? Sway : 0);
}

SpotLabel::Look SpotLabel::Wanted(const Camera* eye) const {
  if (TalkView::Face() || (Prompted->Get() && Prompted->Get() == thing_.Get())) return None;
  const bool isNew = Clock::RealTime() < restsAt_, isScreen = eye && !DeviceManager::IsHeadset();
  if (isScreen && !IsThingSeen(*eye)) return None;
  // What is done needs no words any more: they would call louder than what is left to do. From afar, they are many.
  if (complete_.value_or(false)) return isNew ? Words : Sign;
  if (isScreen && UI::LettersInRoom::ArePointedAt(*eye, seen_)) return Words;
  if (isScreen && UI::LettersInRoom::SeemsAway(*eye, away_) > UI::LettersInRoom::Farthest) return Sign;
  return isNew || QueltBag::Hand() || IsClose() ? Words : Sign;
}

void SpotLabel::Turn(Look wanted) {
  constexpr float Fade = 0.15f;  // seconds
  const bool stays = look_ == wanted && look_ != None;
  const float step = Clock::RealDelta() / Fade, alpha = Clamp01(fade_->alpha() + (stays ? step : -step));
  if (alpha != fade_->alpha()) fade_->SetAlpha(alpha);
  if (look_ == wanted || alpha > 0) return;
  look_ = wanted;
  plate_->node().SetActive(look_ != None);
  if (look_ == None) return;
  words_->node().SetActive(look_ == Words);
  ShowIcon();
  plate_->node().SetLocalScale(One * (look_ == Words ? 1 : SignAlone));
}

// Words keep off the thing. A sign says nothing without it: it stands right above it, with a tail, and where it would
// lie on something else, there is none.
void SpotLabel::Stand(Look look, const Camera* eye) {
  constexpr float Above = 0.35f;  // metres
  const float unit = node().localScale().y * SignAlone;
  node().SetPosition(top_ + Up * (look == Words ? Above : (Height / 2 + Tail.length) * unit));
  if (!eye || DeviceManager::IsHeadset()) return;
  UI::ClearOfCards::Ways ways{.down = 0, .notOn = Taken(*eye), .orNone = true};
  if (look == Words) {
    ways.aside = 0.6f;
    ways.down = ways.up = 2;
  }
  node().Get<UI::ClearOfCards>()->Keep(plate_->box(), *eye, ways);
}

void SpotLabel::OnLateFrame() {
  const Camera* eye = QueltViewer::Camera();
  const Look wished = Wanted(eye);
  Stand(look_ == None ? wished : look_, eye);
  const std::optional<Rect> share = eye ? UI::ClearOfCards::AreaOf(plate_->box(), *eye) : std::nullopt;
  seen_ = share ? FromShare(*share, eye->Area()) : Rect();
  away_ = eye ? Distance(eye->node().position(), node().position()) : 0;
  const bool covered = !node().Get<UI::ClearOfCards>()->HasRoom() || place_.IsUnder(seen_, UI::RoomLabel::Rank::Count);
  const Look wanted = covered ? None : wished;
  place_.Stand(wanted == None ? Rect() : seen_, away_);
  Turn(wanted);
  if (look_ != Sign) return tail_->Hide();
  tail_->SetColor(plate_->color());
  tail_->PointAt(top_);
}

// Alone, the sign of the words would be that of a download.
void SpotLabel::ShowIcon() {
  UI::QueltIconSprites::Set(icon_.Get(), complete_.value_or(false) ? "check" : look_ == Sign ? "add" : "download");
}

void SpotLabel::Say(const std::string& text, bool complete) {
  constexpr double Told = 4;  // seconds
  if (words_->text() != text) {
    if (complete_) restsAt_ = Clock::RealTime() + Told;  // it has changed before one's eyes
    words_->SetText(text);
  }
  if (std::exchange(complete_, complete) == complete) return;
  plate_->node().Need<UI::QueltThemedImage>().SetRole(complete ? ColorRole::Success : ColorRole::SurfaceRaised);
  CreatorUI::Tone(*words_, complete ? ColorRole::TextOnAccent : ColorRole::TextPrimary);
  ShowIcon();
  icon_->SetColor(UI::QueltPaper::At(node(), complete ? ColorRole::TextOnAccent : ColorRole::TextSecondary));
}

}  // namespace Quelt::Creator
