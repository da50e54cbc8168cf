#include "app/activity/spots/SpotLabel.h"

#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/people/pointing/CreatorBillboard.h"
#include "app/people/pointing/HeadsInView.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/Rects.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using UI::ColorRole, UI::TextRole;

SpotLabel& SpotLabel::Make(Node& parent, Node& thing) {
  constexpr float Units = 0.0035f, IconSize = 34, Letters = 36, Height = 60;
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
  label.icon_ = CreatorUI::Icon(plate, "download", IconSize, ColorRole::TextSecondary);
  Label& words = CreatorUI::Words(plate, "", TextRole::BodyStrong, ColorRole::TextPrimary);
  words.node().Get<UI::QueltThemedText>()->keepAuthoredSize = true;
  words.SetSize(Letters);
  label.thing_ = thing;
  label.plate_ = plate;
  label.words_ = words;
  node.SetActive(true);
  return label;
}

// What it steps aside for: heads, and labels that come first. As shares of the picture.
const std::vector<Rect>& SpotLabel::Taken(const Camera& eye) const {
  static std::vector<Rect> taken;  // its room serves the next look
  taken.clear();
  place_.AddTaken(taken);
  for (Rect& area : taken) area = ShareOf(area, eye.Area());
  std::ranges::copy(HeadsInView::Now(eye), std::back_inserter(taken));
  return taken;
}

bool SpotLabel::IsPointedAt(const Camera& eye) const { return UI::LettersInRoom::ArePointedAt(eye, seen_); }

void SpotLabel::OnLateFrame() {
  constexpr float SignAlone = 0.6f;  // of its size
  const Camera* eye = QueltViewer::Camera();
  auto& clear = *node().Get<UI::ClearOfCards>();
  node().SetPosition(at_);
  if (eye && !DeviceManager::IsHeadset())
    clear.Keep(plate_->box(), *eye, {.aside = 0.6f, .down = 2, .up = 2, .notOn = Taken(*eye), .orNone = true});
  const std::optional<Rect> share = eye ? UI::ClearOfCards::AreaOf(plate_->box(), *eye) : std::nullopt;
  seen_ = share ? FromShare(*share, eye->Area()) : Rect();
  away_ = eye ? Distance(eye->node().position(), node().position()) : 0;
  const bool covered = !clear.HasRoom() || place_.IsUnder(seen_, UI::RoomLabel::Rank::Count);
  const bool shown = !covered && (!Prompted->Get() || Prompted->Get() != thing_.Get());
  place_.Stand(shown ? seen_ : Rect(), away_);
  if (plate_->node().active() != shown) plate_->node().SetActive(shown);
  // What is done needs no words any more: they would call louder than what is left to do. From afar, they are many.
  const bool rests = (complete_.value_or(false) && Clock::RealTime() >= restsAt_) ||
                     (eye && away_ > UI::LettersInRoom::Farthest && !DeviceManager::IsHeadset() && !IsPointedAt(*eye));
  if (words_->node().active() != rests) return;
  words_->node().SetActive(!rests);
  plate_->node().SetLocalScale(One * (rests ? SignAlone : 1));
}

void SpotLabel::Say(const std::string& text, bool complete) {
  if (words_->text() != text) words_->SetText(text);
  constexpr double Praise = 4;               // seconds
  const bool isNew = complete_.has_value();  // it was done before one's eyes
  if (std::exchange(complete_, complete) == complete) return;
  restsAt_ = Clock::RealTime() + (isNew ? Praise : 0);
  plate_->node().Need<UI::QueltThemedImage>().SetRole(complete ? ColorRole::Success : ColorRole::SurfaceRaised);
  CreatorUI::Tone(*words_, complete ? ColorRole::TextOnAccent : ColorRole::TextPrimary);
  UI::QueltIconSprites::Set(icon_.Get(), complete ? "check" : "download");
  icon_->SetColor(UI::QueltPaper::At(node(), complete ? ColorRole::TextOnAccent : ColorRole::TextSecondary));
}

}  // namespace Quelt::Creator
