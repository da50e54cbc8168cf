/*
 * Shows what the pinned list asks for on a small card in the room above the right hand, and offers
 * the window of an open task as a tool. Each late frame first refreshes the words if they are due,
 * then decides whether the card shows, places it at the hand facing the eye, and lastly lowers it
 * off signs behind it. That order counts: visibility depends on the words, and the lowering starts
 * from the place and rotation set just before. What opens a task's window reads the pinned list
 * afresh and needs no card.
 */
#include "app/activity/objectives/ObjectivesHandCard.h"

#include "app/activity/items/QueltBag.h"
#include "app/activity/objectives/ObjectivesHud.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/Readable.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "base/Rects.h"
#include "base/Text.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

void ObjectivesHandCard::Ensure() {
  // This is asked for in every frame with a headset, so it has to end here once there is a card.
  if (instance_) return;
  Node& node = Scenes::Kept().Add("QueltHandTask");
  node.layer = static_cast<uint8_t>(Layers::Number("UI"));
  instance_ = node.Add<ObjectivesHandCard>();
}

void ObjectivesHandCard::OnCreate() {
  constexpr int Order = 1050;
  node().Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(Order);
    canvas.textSharpness = 4;
  });
  node().Need<Box>().SetSize({UnitsWide, 120});
  // The layout is done in units, 400 to 0.22 metres: one unit is 0.00055 metres.
  node().SetLocalScale(One * (MetresWide / UnitsWide));
  node().Need<Group>().SetBlocksHits(false);
  Box& card = CreatorUI::Card(node(), "Card", ColorRole::SurfaceSunken, 18, 18, 4);
  PlayPaper::Under(card.node());
  // Held at its lower edge, the card grows upwards with more words, not down into the hand.
  card.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetSize({UnitsWide, 100}).SetAnchoredPosition({});
  card.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  CreatorUI::Edge(card, UI::QueltPaper::At(card.node(), ColorRole::Accent));
  Box& row = CreatorUI::Row(card, "Head", 6, 22);
  CreatorUI::Icon(row, "flag", 18, ColorRole::Accent);
  list_ = CreatorUI::Words(row, "", TextRole::Overline, ColorRole::Accent);
  list_->SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(*list_, -1, -1, 1).SetMinWidth(10).SetPreferredWidth(10);  // it is cut: the figure stands whole
  figure_ = CreatorUI::Words(row, "", TextRole::Overline, ColorRole::Accent);
  figure_->SetWrap(false);
  tasks_ = CreatorUI::Words(card, "", TextRole::Heading);
  details_ = CreatorUI::Words(card, "", TextRole::BodySmall);
  for (Label* words : {tasks_.Get(), details_.Get()}) words->SetWrap(true).SetTags(false);
  UI::QueltOnTop::Apply(&node());
  card_ = card.node();
  // Only this child is switched on and off; the node of the component itself stays as it is.
  card_->SetActive(false);
}

const TaskDef* ObjectivesHandCard::Opens() {
  const QueltObjectives* list = QueltObjectives::Pinned();
  if (!list) return nullptr;
  const std::vector<const TaskDef*>& open = list->View().open;
  // The first open task that has something to open, which needn't be the first open one.
  const auto found = std::ranges::find_if(
      open, [](const TaskDef* task) { return !TaskConditions::Get(task->done.kind).OpenKey(task->done).empty(); });
  return found == open.end() ? nullptr : *found;
}

RoomTool::Face ObjectivesHandCard::Face() {
  const TaskDef* task = Opens();
  if (!task) return {};
  const ITaskCondition& kind = TaskConditions::Get(task->done.kind);
  return {std::string(kind.Icon()), kind.OpenKey(task->done)};
}

void ObjectivesHandCard::Open() {
  // Hands over a copy that lives until the call returns, whatever opening does to the list that
  // the task is part of.
  if (const TaskDef* task = Opens()) TaskConditions::Get(task->done.kind).Open(TaskCondition(task->done));
}

ObjectivesHandCard::Said ObjectivesHandCard::Words() {
  constexpr std::string_view Between = "  ·  ";
  constexpr size_t Most = 3;
  const QueltObjectives* list = QueltObjectives::Pinned();
  if (!list) return {};
  const ObjectiveView& view = list->View();
  // A list without open tasks still gets a card: its title and a closing sentence, without figure
  // or details.
  if (view.open.empty()) return {list->Title(), "", QueltLoc::Get("objectives.wrist.done", {list->Title()}), ""};
  std::string tasks, details;
  const auto add = [&](const std::string& words) {
    if (!words.empty()) details.append(details.empty() ? "" : "\n").append(words);
  };
  for (size_t i = 0; i < std::min(view.open.size(), Most); ++i)
    tasks.append(i == 0 ? "" : Between).append(view.open[i]->Title());
  // Four open tasks read as three titles and the dots.
  if (view.open.size() > Most) tasks.append(Between).append("...");
  if (view.open.size() == 1) {  // no other card shows what it asks for
    const TaskDef& task = *view.open[0];
    add(task.detail.Get());
    if (list->HintSeen(task)) add(task.hint.text.Get());
  }
  // Looks through all open tasks, so the line may speak of one that is not among the three titles.
  if (Opens()) add(QueltLoc::Get("objectives.hand.open", {QueltLoc::Get(Face().label)}));
  return {list->Title(), ObjectivesHud::FigureOf(*list), tasks, details};
}

void ObjectivesHandCard::Look() {
  constexpr double Every = 0.3;  // seconds
  if (Clock::RealTime() < next_) return;
  next_ = Clock::RealTime() + Every;
  Said now = Words();
  // Unchanged words end here, which spares a new layout every 0.3 seconds.
  if (says_ == now) return;
  says_ = std::move(now);
  list_->SetText(Text::Upper(says_.list));
  figure_->SetText(Text::Upper(says_.figure));
  tasks_->SetText(says_.tasks);
  details_->SetText(says_.details);
  details_->node().SetActive(!says_.details.empty());
  // The height follows from the words, and KeepOffSigns measures it later in the same frame.
  Layout::Rebuild(*card_->Get<Box>());
}

bool ObjectivesHandCard::Shown() const {
  const QueltXRRig* rig = QueltXRRig::Current.Get();
  const auto* panel = QueltVirtualScreen::Instance.Get();
  return !says_.tasks.empty() && rig && rig->RightHand() && rig->RightHand()->shown() && PlayerNetworkSetup::Instance &&
         !*UI::QueltLoadingCover::IsShowing && !(panel && panel->IsShowing()) && !QueltWristMenu::IsOpen() &&
         !UI::ScreenPlaces::Talking();  // it would cover the replies that the hand points at
}

void ObjectivesHandCard::OnLateFrame() {
  Look();
  const bool shown = Shown();
  if (card_->active() != shown) card_->SetActive(shown);
  const Node* eye = QueltViewer::Eye();
  if (!shown || !eye) return;
  // Shown has checked the rig and its right hand, so neither is checked again here.
  const Node& hand = *QueltXRRig::Current->RightHand();
  // 0.075 metres over the hand, or 0.195 while the bag has something in it.
  const float above = Above + (QueltBag::Hand() ? OverThings : 0);
  const Vector3 place = hand.position() + Up * above - hand.forward() * Back, away = place - eye->position();
  node().SetPosition(place);
  // Closer than a centimetre to the eye there is no direction to rely on, so the last rotation
  // stays.
  if (away.LengthSquared() > 0.0001f) node().SetRotation(Quaternion::Looking(away));
  KeepOffSigns();
}

// What stands behind it is there to be read: it goes down along the arm until that is free.
void ObjectivesHandCard::KeepOffSigns() {
  constexpr float Most = 0.16f, Gap = 0.016f, Glide = 8;  // metres, and how fast
  constexpr double Every = 0.3;                           // seconds
  const Camera* eye = QueltViewer::Camera();
  const Box& card = *card_->Get<Box>();
  // OnLateFrame has just put the card back to its place at the hand, so this is its area before
  // lowering. Measured where it was lowered to, it would seem free, rise again and swing up and
  // down.
  const std::optional<Rect> share = eye ? UI::ClearOfCards::AreaOf(card, *eye) : std::nullopt;
  float wanted = 0;
  if (share && share->height > 0) {
    const Rect seen = FromShare(*share, eye->Area());
    // A card 0.066 metres high that covers 132 pixels gives 0.0005 metres for each.
    const float metres = card.height() * node().worldScale().y / seen.height;  // for a pixel
    if (const double now = Clock::RealTime(); now >= nextSigns_) {
      nextSigns_ = now + Every;
      signs_.clear();
      for (const Readable::Sign& sign : Readable::SeenBy(*eye)) signs_.push_back(sign.area);
    }
    for (const Rect& sign : signs_) {
      // From the card's top to the sign's lower edge: 600 and 500 at 0.0005 metres a pixel make
      // 0.05, with the gap 0.066. A sign that would need more than 0.16 is passed over, and of the
      // others the one furthest down decides.
      const float down = (seen.top() - sign.y) * metres;
      if (Overlap(sign, seen) && down <= Most) wanted = std::max(wanted, down + Gap);
    }
  }
  // Goes a part of the remaining way each frame: 0.16 of it at 0.02 seconds. The cap at 1 keeps a
  // long frame from overshooting. With nothing in the way, it glides back up.
  lower_ += (wanted - lower_) * std::min(Glide * Clock::RealDelta(), 1.0f);
  // Down as the card is turned, not straight down in the room, so that it moves along its own
  // face.
  node().SetPosition(node().position() - node().rotation() * Up * lower_);
}

}  // namespace Quelt::Creator
