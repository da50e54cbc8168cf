/*
 * Turns a modal's window into the closing scene of an activity, and back again. On can be called
 * for each new filling: Enter changes the card when the scene begins, while the figure or podium
 * and the title are set anew by every call. From then on OnLateFrame fits floor, figure and podium
 * to the card, whose height may still change. Leave takes back what was changed and has to run
 * before the same window shows something else; on_ tells whether the scene stands.
 */
#include "app/activity/roles/EndMoment.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/SaidLine.h"
#include "app/interface/panels/WholeScreen.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/Repaint.h"
#include "app/room/MicInWindow.h"
#include "engine/interface/canvas/Group.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float Radius = 20, FigureShare = 0.35f;  // of the window's width
constexpr float PodiumShare = 0.5f;                // likewise, where three stand
constexpr float OverButtons = 10;                  // more air than between lines
constexpr float Beyond = 0.1f;                     // of the figure: raised hands reach over the window's edge
// Leave sets this padding as a constant and doesn't remember what was there, so it has to match
// the card's usual one.
constexpr Padding Usual{28, 28, 22, 24};

// Lets the first number in a label rise from 0 while the text around it stands still. In "40 / 60"
// the digits from 0 up to 2 are replaced and " / 60" stays. It reads the label when it is created,
// so the final text must be set before.
class RisingNumber final : public Component {
 public:
  void OnCreate() override {
    words_ = node().Get<Label>()->text();
    from_ = std::min(words_.find_first_of("0123456789"), words_.size());
    until_ = std::min(words_.find_first_not_of("0123456789", from_), words_.size());
    value_ = Numbers::ParseInt(std::string_view(words_).substr(from_, until_ - from_)).value_or(0);
    // Without this, the final number could be seen before the first frame sets it back.
    Show(0);
  }
  void OnFrame() override {
    constexpr double Seconds = 0.9;
    if (began_ <= 0) began_ = Clock::RealTime();  // the window that it comes with may take a moment
    const float share = Clamp01(static_cast<float>((Clock::RealTime() - began_) / Seconds));
    Show(share);
    if (share >= 1) SetEnabled(false);
  }

 private:
  void Show(float share) {
    // Fast at first, then slower: after half the time the share is 1 - 0.125 = 0.875, so 40 shows
    // as 35. At the end the original words return, with any leading zeros that the counted number
    // lacks.
    const float eased = 1 - (1 - share) * (1 - share) * (1 - share);
    const int now = Numbers::RoundToInt(static_cast<float>(value_) * eased);
    node().Get<Label>()->SetText(share < 1 ? words_.substr(0, from_) + std::to_string(now) + words_.substr(until_)
                                           : words_);
  }
  std::string words_;
  size_t from_ = 0, until_ = 0;
  int value_ = 0;
  double began_ = 0;
};

void SetRole(Label& words, TextRole role) {
  auto& themed = *words.node().Get<UI::QueltThemedText>();
  themed.role = role;
  themed.Apply();
}

}  // namespace

void EndMoment::OnCreate() { SaidLine::AreOver->Add(this, &EndMoment::IsSeen); }

// A window that is closed keeps its nodes.
bool EndMoment::IsSeen() const {
  const Canvas* canvas = Canvas::Of(node());
  return on_ && node().shown() && canvas && canvas->enabled();
}

// The buttons stand on it. It begins below the last line, which could hardly be read across the skirting board.
void EndMoment::LayFloor() {
  constexpr float Above = 11;  // the buttons: less than the gap between them and the last line
  const Node& footer = footer_->node();
  // A footer that is hidden, hangs elsewhere or is left out of the layout takes no room here; then
  // the bottom padding alone counts.
  const bool stands = footer.active() && footer.parent() == &node() && !footer.Get<LayoutSize>()->ignored();
  const float high =
      node().Get<ColumnLayout>()->padding().bottom + (stands ? footer_->height() - OverButtons + Above : 0);
  const float floor = LitStage::FloorFor(high, node().Get<Box>()->height(), Radius);
  // Painting happens when the share has changed. Enter sets floor_ to 0, so a scene that begins
  // again is painted even if its size is the same as last time.
  if (std::exchange(floor_, floor) != floor) LitStage::Paint(*node().Get<Image>(), Radius, floor);
}

void EndMoment::OnLateFrame() {
  if (!on_) return;
  LayFloor();
  if (podium_ && podium_->node().active()) FillPodium();
  if (figure_ && figure_->node().shown()) GrowFigure();
}

// In a window that opens up, one sees the person down to the feet, not a bare wall above them.
void EndMoment::GrowFigure() {
  Box& place = *figure_->node().parent()->Get<Box>();
  // A figure of usually 300 grows with the window up to 300 * 1.36 = 408, where the feet are in
  // view, and never gets smaller than usual.
  const float high = std::clamp(node().Get<Box>()->height(), usualHeight_, usualHeight_ * OwnFigure::ToTheFeet);
  if (place.height() != high) place.SetSize(1, high);
}

// Winners are as large as the window is high.
void EndMoment::FillPodium() {
  constexpr float Step = 8;  // less of a change isn't worth moving them
  // The sizes read below must be those of this frame's content, not of the layout before it.
  Layout::Update();
  Box& place = *podium_->node().Get<Box>();
  // The width stays as PlaceFigure set it and limits the height: 300 wide allows up to 420.
  const float width = place.width(), high = std::min(node().Get<Box>()->height(), width * OwnFigure::LargeShape);
  if (std::abs(place.height() - high) > Step) place.SetSize({width, high});
  podium_->Show(winners_, place.size());
}

EndMoment& EndMoment::On(CreatorModal& modal, Title title, const Podium::Winners& winners) {
  WholeScreen::Not(modal);
  // The component stays on the card after Leave, so a later call finds the same one; on_ then
  // tells whether Enter has to run again.
  auto& moment = modal.card->node().Need<EndMoment>();
  const bool begins = !std::exchange(moment.on_, true);
  if (begins) moment.Enter(modal);
  // The others hang at the screen's upper edge, and three who cheer there would look cut off.
  const float beyond = title == Title::Speaks && winners.size() < 2 ? Beyond : 0;
  moment.PlaceFigure(modal, beyond, winners);
  SetRole(*modal.title, title == Title::Speaks ? TextRole::Display : TextRole::Overline);
  modal.title->SetWrap(true).SetUpperCase(title == Title::Names);
  return moment;
}

void EndMoment::Enter(CreatorModal& modal) {
  Node& card = node();
  card.Need<UI::QueltPaper>().SetEnabled(true);
  auto& ground = *card.Get<Image>();
  // Has to be kept before LayFloor paints this image, or Leave couldn't put the usual ground back.
  // LayFloor also needs footer_ and the cleared floor_, so these are set before it too.
  plain_ = ground.sprite();
  footer_ = *modal.footer;
  floor_ = 0;
  if (!UI::QueltPhoneSize::IsPhone()) footer_->node().Get<RowLayout>()->SetPadding({0, 0, OverButtons, 0});
  LayFloor();
  card.Child("Edge")->SetActive(false);
  MicInWindow::Show(modal.canvas->node(), false);  // nobody begins to speak here
  UI::Repaint(card);
}

// Makes the figure or the podium when first needed, shows the one that fits the number of winners
// and reserves room for it beside the words.
void EndMoment::PlaceFigure(const CreatorModal& modal, float beyond, const Podium::Winners& winners) {
  constexpr float FromEdges = 16;  // of the screen, at least
  const bool phone = DeviceManager::IsMobile(), ranked = winners.size() > 1;
  const float around = phone ? 210 : 190 + OverButtons;  // what head, footer and paddings take
  Node& card = node();
  const float all = modal.card->width();
  // A card 800 wide gives a figure of 280 by 392. The podium starts with the same height but is
  // 400 wide; FillPodium then raises it with the window.
  float height = std::round(std::round(all * FigureShare) * OwnFigure::LargeShape);
  if (phone) height = std::min(height, modal.canvas->node().Get<Box>()->height() - 2 * FromEdges);
  const float width = std::round(all * (ranked ? PodiumShare : FigureShare));
  const auto add = [&card](const char* name) -> Node& {
    Box& place = Factory::Rect(card, name);
    // Taken out of the column and pinned to the lower left corner, it doesn't push the words; the
    // card's first padding below keeps them clear of it.
    CreatorUI::Loose(place);
    place.SetAnchors({0, 0}).SetPivot({0, 0}).SetAnchoredPosition({});
    place.node().SetIndex(0);  // behind the words
    return place.node();
  };
  if (ranked && !podium_) podium_ = Podium::Make(add("Podium"));
  if (!ranked && !figure_) figure_ = OwnFigure::Make(add("Figure"), OwnFigure::View::Large);
  if (podium_) podium_->node().SetActive(ranked);
  if (figure_) figure_->node().parent()->SetActive(!ranked);
  Node& place = ranked ? podium_->node() : *figure_->node().parent();
  place.Get<Box>()->SetSize({width, height});
  usualHeight_ = height;
  winners_ = winners;
  card.Get<ColumnLayout>()->SetPadding({width + 8, 32, 30, 26});
  // Keeps the window high enough for the figure although the column ignores it. With 392, a tenth
  // of it reaching over the edge and 200 for the rest, the body gets at least 152.8.
  modal.body->node().Need<LayoutSize>().SetMinHeight(std::max(height * (1 - beyond) - around, 0.0f));
}

void EndMoment::Leave(CreatorModal& modal) {
  auto* moment = modal.card->node().Get<EndMoment>();
  // A window without such a scene, or one already left, stays untouched, so this may be called at
  // any time.
  if (!moment || !std::exchange(moment->on_, false)) return;
  Node& card = moment->node();
  card.Get<UI::QueltPaper>()->SetEnabled(false);
  card.Get<Image>()->SetSprite(moment->plain_).SetMultiplier(1);
  card.Get<UI::QueltThemedImage>()->SetEnabled(true);
  card.Child("Edge")->SetActive(true);
  card.Get<ColumnLayout>()->SetPadding(Usual);
  moment->footer_->node().Get<RowLayout>()->SetPadding({});
  // The figure is hidden but kept, so its person needn't be loaded again for the next scene.
  if (moment->figure_) moment->figure_->node().parent()->SetActive(false);
  if (moment->podium_) DestroyNow(moment->podium_->node());  // the next one rises anew
  modal.body->node().Need<LayoutSize>().SetMinHeight(0);
  MicInWindow::Show(modal.canvas->node(), true);
  SetRole(*modal.title, TextRole::Title);
  modal.title->SetUpperCase(false);
  UI::Repaint(card);
}

void EndMoment::Greet(bool happy) {
  if (!figure_) return;  // winners cheer by themselves
  figure_->Wear(QueltPlayers::RoleDefOf(), QueltPlayers::Setup().Team(QueltPlayers::TeamOf()));
  // Move ignores a motion that it was given last. Rest forgets it, so a second greeting of the
  // same kind plays as well.
  figure_->Rest();
  figure_->Move(happy ? "anim:cheer" : "anim:thumbs_up");
}

Label& EndMoment::Sentence(Node& parent, std::string_view words) {
  return CreatorUI::Words(parent, words, TextRole::Display).SetWrap(true).SetAlign(AlignX::Left, AlignY::Middle);
}

Label& EndMoment::Figure(Node& parent, std::string_view value, std::string_view caption) {
  constexpr float Letters = 64;
  Box& column = CreatorUI::Column(parent, "Stat", 0);
  Factory::Size(column, -1, -1, 0);
  Label& figure = CreatorUI::Words(column, value, TextRole::Display);
  // Keeps the size set below from being replaced by the one of the text role.
  figure.node().Get<UI::QueltThemedText>()->keepAuthoredSize = true;
  figure.SetSize(Letters).SetWrap(false);
  if (!caption.empty())
    CreatorUI::Words(column, caption, TextRole::BodyStrong, ColorRole::TextSecondary).SetWrap(false);
  return figure;
}

void EndMoment::CountUp(Label& words) {
  // With reduced motion the label simply keeps its final text.
  if (!UI::QueltMotion::Reduced()) words.node().Add<RisingNumber>();
}

}  // namespace Quelt::Creator
