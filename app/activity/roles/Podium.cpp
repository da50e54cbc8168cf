/*
 * Shows the leaders of a ranking on steps and animates the change from one ranking to the next.
 * Show compares the new ranking with what stands there, removes whoever dropped out, has Raise
 * build a stand for each newcomer and lets Put place every stand. Stands are kept by actor between
 * calls, so a person's step moves and grows instead of being built anew. Raise and Put read the
 * stage's size and the number of winners from fields, so Show stores both before it calls them.
 */
#include "app/activity/roles/Podium.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/SaidLine.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;

namespace {

// Picked by rank, not by position in the list: ranks 1, 1 and 3 give 0.31, 0.31 and 0.2.
constexpr std::array<float, 3> Heights{0.31f, 0.25f, 0.2f};  // of the steps, as shares of the stage's height
constexpr float Person = 0.7f, PersonShape = 0.8f;           // likewise, with room for raised hands; width to height
constexpr float Feet = 0.035f;                               // of their picture: below them
constexpr float Top = 14;                                    // of a step, seen from above
constexpr float Before = 18, Between = 6, Beside = 20;       // before the steps, between them, and beside them

constexpr float AroundWords = 6;  // above and below those of a step

float HeightOf(const Node& lines) {
  float all = 0;
  for (const Node* line : lines.children()) all += line->Get<Box>()->height();
  return all;
}

// Below those that are there already.
::Label& Line(Node& step, std::string_view words, TextRole role) {
  constexpr float LineHeight = 1.22f;
  // Measured before the new label joins the step, or the label would count itself.
  const float below = AroundWords + HeightOf(step);
  ::Label& line = CreatorUI::Words(step, words, role);
  line.node().Get<UI::QueltThemedText>()->manageColor = false;
  line.SetColor(SaidLine::Ink);  // on bright metal
  line.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Center, AlignY::Middle);
  const float high = std::round(line.format().size * LineHeight);
  line.box().SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetSizeDelta({-12, high}).SetAnchoredPosition({0, -below});
  return line;
}

}  // namespace

Podium& Podium::Make(Node& place) { return place.Add<Podium>(); }

void Podium::Show(const Winners& all, Vector2 size) {
  const Winners first(all.begin(), all.begin() + static_cast<std::ptrdiff_t>(std::min(all.size(), Medals.size())));
  if (first == shown_ && size == size_) return;
  const bool begins = shown_.empty();
  shown_ = first;
  size_ = size;
  // Destroyed at once, so that the number of stands still gives the index of the last child in the
  // loop below.
  std::erase_if(stands_, [&](const Stand& stand) {
    const bool stays = std::ranges::any_of(first, [&](const Winner& one) { return one.actor == stand.actor; });
    if (!stays) DestroyNow(stand.place->node());
    return !stays;
  });
  for (size_t at = first.size(); at-- > 0;) {  // the best one stands before the others
    auto stand = std::ranges::find(stands_, first[at].actor, &Stand::actor);
    if (stand == stands_.end()) stand = stands_.insert(stand, Raise(first[at]));
    stand->place->node().SetIndex(static_cast<int>(stands_.size()) - 1);
    Put(*stand, first[at], at, begins);
  }
}

// Adds the parts in the order in which they cover each other: the top, the figure on it, then the
// front, which hides the lower edge of the figure's picture. The steps have no height until Put
// raises them.
Podium::Stand Podium::Raise(const Winner& winner) {
  const RoomPlayer* player = Net::Online() ? Net::WhoIs(winner.actor) : nullptr;
  Stand stand{.actor = winner.actor};
  Box& place = Factory::Rect(node(), "Winner");
  stand.place = place;
  place.SetAnchors({0, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({size_.x / 2, Before});
  const auto side = [&place](const char* name) -> Box& {
    Image& made = Factory::Panel(place, name, ColorRole::None, 6);
    made.pointerTarget = false;
    return made.box().SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({}).SetSizeDelta({0, 0});
  };
  stand.top = side("Top");
  Box& figure = Factory::Rect(place, "Figure");
  figure.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0});
  stand.figure = OwnFigure::Make(figure, OwnFigure::View::Whole, player);
  stand.figure->Wear(QueltPlayers::RoleDefOf(player), QueltPlayers::Setup().Team(QueltPlayers::TeamOf(player)));
  stand.front = side("Front");
  Box& words = Factory::Rect(*stand.front, "Words");
  Factory::Stretch(words);
  stand.words = words.node().Add<Group>();
  stand.rank = Line(words, "", TextRole::Display);
  Line(words, Net::NameOf(player), TextRole::BodyStrong);
  stand.points = Line(words, "", TextRole::BodySmall);
  return stand;
}

// The position in the list, from 0, chooses the side; the rank, from 1, chooses medal and height.
// A rank of 0 has no medal and must not come in.
void Podium::Put(const Stand& stand, const Winner& winner, size_t at, bool begins) {
  constexpr float Rises = 0.7f, Later = 0.35f;  // seconds; between one step and the next
  const size_t medal = std::min(winner.rank, Medals.size()) - 1;
  const float wide = (size_.x - 2 * Beside - 2 * Between) / 3;
  const float high = std::max(Heights[medal] * size_.y, HeightOf(stand.words->node()) + 2 * AroundWords);
  const float tall = Person * size_.y;
  constexpr std::array<float, 3> Sides{0, -1, 1};  // the second at the left of the first
  // On a stage 592 wide each step gets (592 - 40 - 12) / 3 = 180. Two alone move 93 to the right,
  // so that their middles, 389 and 203, lie evenly around 296.
  const float middle = size_.x / 2 + (shown_.size() == 2 ? (wide + Between) / 2 : 0);
  const Vector2 goal{middle + Sides[at] * (wide + Between), Before};
  stand.rank->SetText(std::to_string(winner.rank));
  stand.points->SetText(winner.points);
  stand.front->node().Get<Image>()->SetColor(Medals[medal]);
  stand.top->node().Get<Image>()->SetColor(Lerp(Medals[medal], Color{1, 1, 1, 1}, 0.5f));
  stand.place->SetSize({wide, size_.y});
  Box& figure = *stand.figure->node().parent()->Get<Box>();
  figure.SetSize({tall * PersonShape, tall});
  // Holds its own references, as the tween still calls it after Put has returned. The words are
  // unseen up to half the height and at half strength at three quarters.
  const auto rise = [stand, figure = Ref<Box>(figure), high, tall](float now) {
    stand.front->SetSizeDelta({0, now});
    stand.top->SetSizeDelta({0, now + Top});
    stand.words->SetAlpha(Clamp01(2 * now / high - 1));  // once there is room for them
    figure->SetAnchoredPosition({0, now + Top / 2 - Feet * tall});
  };
  const auto cheer = [figure = stand.figure, at] { figure->Move(at == 0 ? "anim:cheer" : "anim:clap"); };
  // Otherwise a tween from the last ranking would go on moving the same boxes.
  Tween::StopAll(*stand.place);
  Tween::StopAll(*stand.front);
  if (UI::QueltMotion::Reduced()) {
    stand.place->SetAnchoredPosition(goal);
    return rise(high);
  }
  // At the first showing three steps wait 0, 0.35 and 0.7 seconds, the third one first. Later
  // changes start together, from whatever height a step has at that moment.
  const float from = stand.front->height(), waits = begins ? Later * static_cast<float>(shown_.size() - 1 - at) : 0;
  if (begins)
    stand.place->SetAnchoredPosition(goal);
  else
    Tween::MoveTo(*stand.place, goal, Rises).SetEase(Ease::InOutQuad).InRealTime();
  rise(from);
  Tween::Change(*stand.front, from, high, Rises, rise)
      .SetEase(Ease::InOutQuad)
      .SetDelay(waits)
      .InRealTime()
      .OnDone(Action<>(cheer));
}

}  // namespace Quelt::Creator
