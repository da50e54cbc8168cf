/*
 * Draws one step of a dialogue as a card on the map and passes pointer and key input on to that
 * map. The map hands a card its look through Show, which sizes the card, fills in its words and
 * then matches its ports to the exits in that look. Ports hang on the card itself and not in the
 * content box, so they outlive each refill. Clicks select a step or offer steps to link. Drags
 * reach the map event by event and finish there in Drop, Let or Abandon.
 */
#include "app/activity/dialogues/studio/DialogueMapCard.h"

#include "app/activity/dialogues/studio/DialogueKinds.h"
#include "app/activity/dialogues/studio/DialogueMap.h"
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/MapCard.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/FingerReach.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// The least width of the area that takes the pointer for a port. The height follows the rows, so
// that the areas of neighbouring rows don't compete.
constexpr float GrabSize = 44;

// Places count from the top left corner with y growing downwards, while anchored positions grow
// upwards. That is why y changes its sign: {10, 40} is set as {10, -40}.
void At(Box& box, Vector2 place, Vector2 size) {
  box.SetAnchors({0, 1}).SetPivot({0, 1}).SetSize(size).SetAnchoredPosition({place.x, -place.y});
}

// The label takes no pointer, so a click on the words goes to what lies behind them.
Label& OneLine(Label& label) {
  label.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  label.pointerTarget = false;
  return label;
}

}  // namespace

// ---- ways out

DialoguePort& DialoguePort::Build(Node& card, DialogueMap& map, std::string step, std::string port) {
  Box& grab = Factory::Rect(card, "Port_" + port);
  CreatorUI::Loose(grab);
  grab.SetPivot({0.5f, 0.5f}).SetSize({GrabSize, DialogueCardLook::RowStep});
  grab.node().Add<::Button>([](::Button& button) { button.tinted = false; });  // for the keys
  UI::QueltTooltipTarget::Explain(&grab, "dialogues.port.tip");
  return grab.node().Add<DialoguePort>([&](DialoguePort& made) {
    made.map = map;
    made.step = std::move(step);
    made.port = std::move(port);
    made.dot = MapCard::AddPulled(grab);
  });
}

// The height is also the switch. At 0 the port takes neither pointer nor keys, shows a small dot
// on the edge and keeps its former area. Above 0 the area is at least GrabSize wide: a height of
// 30 gives 44 by 30, one of 50 gives 50 by 50.
void DialoguePort::Show(bool open, float height) {
  node().Get<UI::FingerReach>()->pointerTarget = height > 0;
  node().Get<::Button>()->SetEnabled(height > 0);
  if (height > 0) node().Get<Box>()->SetSize({std::max(GrabSize, height), height});
  const float size = height > 0 ? UI::FingerReach::Dot() : MapCard::SmallDot;
  dot->box().SetSize({size, size}).SetAnchoredPosition({height > 0 ? UI::FingerReach::BesideCard() : 0, 0});
  const Color colour = port.empty()                ? CreatorUI::C(ColorRole::TextSecondary)
                       : port == DialogueNode::Yes ? Color{0.204f, 0.827f, 0.600f, 1}
                       : port == DialogueNode::No  ? Color{0.984f, 0.749f, 0.141f, 1}
                                                   : Color{0.133f, 0.827f, 0.933f, 1};
  // An open exit is an outline in the warning colour whatever its port; only the others show the
  // colour chosen above.
  dot->SetSprite(open ? UI::QueltSprites::RoundedOutline(static_cast<int>(size) / 2, 3) : UI::QueltSprites::Circle(64));
  dot->SetMode(open ? Image::Mode::Sliced : Image::Mode::Whole);
  dot->SetColor(open ? CreatorUI::C(ColorRole::Warning) : colour);
}

void DialoguePort::OnPointerClick(PointerEvent& event) {
  // A pull that ends over its own port must not count as a click as well.
  if (map && !event.dragging) map->OfferSteps(step, port, event.position);
}
void DialoguePort::OnSubmit() {
  // Keys bring no pointer position, so the middle of the dot stands in for it, as the mean of two
  // opposite corners. With a view it is first turned into a position on the screen.
  const auto corners = dot->box().Corners();
  Vector3 middle = (corners[0] + corners[2]) * 0.5f;
  if (const View* view = Canvas::Of(node())->view()) middle = view->ToScreen(middle);
  if (map) map->OfferSteps(step, port, {middle.x, middle.y});
}
void DialoguePort::OnDrag(PointerEvent& event) {
  // Set on each drag event, and taken back by both ways in which a drag can finish.
  UI::FingerReach::ShowHeld(*dot, true);
  if (map) map->Pull(*this, event);
}
void DialoguePort::OnDragEnd(PointerEvent& event) {
  UI::FingerReach::ShowHeld(*dot, false);
  if (map) map->Let(*this, event);
}
void DialoguePort::OnDragCancel(PointerEvent&) {
  UI::FingerReach::ShowHeld(*dot, false);
  if (map) map->Abandon();
}

// ---- the card

DialogueMapCard& DialogueMapCard::Build(Node& board, DialogueMap& map, std::string step) {
  Image& plate = MapCard::Build(board, step);
  Box& content = Factory::Rect(plate, "Content");
  Factory::Stretch(content);
  // Sits on the plate, not in the content, so that Fill doesn't clear it away.
  MapCard::AddDot(plate.node(), MapCard::Side::Left, DialogueCardLook::EntryY);
  return plate.node().Add<DialogueMapCard>([&](DialogueMapCard& card) {
    card.map = map;
    card.step = std::move(step);
    card.content_ = content;
  });
}

void DialogueMapCard::Show(const DialogueCardLook& look) {
  // An unchanged look stops here, so repeated calls build nothing. The new one has to be stored
  // before Fill and ShowPorts, since both read it from look_.
  if (look == *look_) return;
  look_ = look;
  node().Get<Box>()->SetSize({look.Width(), look.Height()});
  MapCard::ShowChosen(node(), look.selected);
  if (look.IsOpen()) node().SetIndex(static_cast<int>(node().parent()->children().size()) - 1);  // over its neighbours
  Fill();
  ShowPorts();
}

void DialogueMapCard::Fill() {
  const DialogueCardLook& look = *look_;
  CreatorUI::Clear(*content_);
  const float wide = look.Width() - 2 * DialogueCardLook::Pad;
  constexpr float Side = DialogueCardLook::HeadHeight;
  Image& chip = look.type == DialogueNode::End ? DialogueKinds::EndChip(*content_, look.tone, Side)
                                               : DialogueKinds::Chip(*content_, look.type, Side);
  At(chip.box(), {DialogueCardLook::Pad, DialogueCardLook::Pad}, {Side, Side});
  Label& head = OneLine(CreatorUI::Words(*content_, look.head, TextRole::BodySmall, ColorRole::TextSecondary));
  head.node().name = "Head";
  if (look.type == DialogueNode::End) DialogueKinds::Tint(head, DialogueKinds::Tone(look.tone));
  // Begins 32 after the padding and is 34 narrower than the content, which leaves 2 free at the
  // right.
  At(head.box(), {DialogueCardLook::Pad + 32, DialogueCardLook::Pad}, {wide - 34, DialogueCardLook::HeadHeight});

  // The running distance from the top of the card: what is placed next starts there and then moves
  // it on.
  float down = DialogueCardLook::Pad + DialogueCardLook::HeadHeight + DialogueCardLook::Gap;
  for (const DialogueCardLook::Row& row : look.rows) {
    Image& plate = Factory::Panel(*content_, "Row_" + row.port, ColorRole::SurfaceSunken, 8);
    plate.pointerTarget = false;
    At(plate.box(), {DialogueCardLook::Pad, down}, {wide, look.RowHeight()});
    // Without a badge the words start at 8, with one at 28. Either way they stop 4 before the
    // right edge of the plate, because left is taken off the width.
    float left = 8;
    if (!row.badge.empty()) {
      const Color colour = DialogueKinds::Of(look.type).colour;
      Label& badge = OneLine(CreatorUI::Words(plate, row.badge, TextRole::BodySmall));
      DialogueKinds::Tint(badge, colour).SetBold(true);
      At(badge.box(), {left, 0}, {18, look.RowHeight()});
      left += 20;
    }
    Label& words = OneLine(CreatorUI::Words(plate, row.words, TextRole::BodySmall));
    if (look.IsOpen()) words.SetWrap(true).SetMaxLines(2);
    At(words.box(), {left, 0}, {wide - left - 4, look.RowHeight()});
    down += look.rowStep;
  }
  if (look.lines.empty()) return;
  // Only the first text of a line step is shown, as one block that fills the card down to 6 above
  // its foot. Other types list each text on a row of its own.
  if (look.type == DialogueNode::Line) {
    Label& words = CreatorUI::Words(*content_, look.lines[0], TextRole::BodySmall);
    words.node().name = "Words";
    words.SetWrap(true).SetMaxLines(3).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Top);
    words.pointerTarget = false;
    return At(words.box(), {DialogueCardLook::Pad, down}, {wide, look.Height() - down - 6});
  }
  for (const std::string& line : look.lines) {
    At(OneLine(CreatorUI::Words(*content_, line, TextRole::BodySmall)).box(), {DialogueCardLook::Pad, down},
       {wide, DialogueCardLook::LineHeight()});
    down += DialogueCardLook::LineHeight();
  }
}

// Matches ports by name: those the look no longer has are destroyed, new ones are built, and the
// rest are moved and keep their nodes. The plain exit goes by the empty name.
void DialogueMapCard::ShowPorts() {
  std::vector<std::string> wanted;
  if (look_->plainExit) wanted.emplace_back();
  for (const DialogueCardLook::Row& row : look_->rows) wanted.push_back(row.port);
  std::erase_if(ports_, [&](const auto& known) {
    const bool gone = std::ranges::find(wanted, known.first) == wanted.end();
    if (gone && known.second) Destroy(known.second->node());
    return gone;
  });
  // On a mobile device, a closed card with two or more exits gets ports of height 0. A single exit
  // can still be pulled, and so can those of an open card.
  const bool close = DeviceManager::IsMobile() && wanted.size() > 1 && !look_->IsOpen();  // a finger chooses the card
  for (const std::string& name : wanted) {
    // A name not yet known gets an empty entry here, which the next line fills.
    Ref<DialoguePort>& port = ports_[name];
    if (!port) port = DialoguePort::Build(node(), *map, step, name);
    // Relies on the look having a place for the plain exit and for the port of each row.
    const Vector2 place = *look_->Exit(name);
    port->node().Get<Box>()->SetAnchors({0, 1}).SetAnchoredPosition({place.x, -place.y});
    port->Show(std::ranges::find(look_->open, name) != look_->open.end(), close ? 0 : look_->rowStep);
  }
}

void DialogueMapCard::OnPointerClick(PointerEvent& event) {
  if (map && !event.dragging) map->studio().Select(step);
}
void DialogueMapCard::OnSubmit() {
  if (map) map->studio().Select(step);
}
void DialogueMapCard::OnDrag(PointerEvent& event) {
  if (!map) return;
  // Both pointer positions are turned into places on the board, so the card keeps up with the
  // pointer at any zoom. If either has no place there, this event moves nothing.
  const auto now = map->board().PlaceAt(event.position), before = map->board().PlaceAt(event.position - event.delta);
  const Box& box = *node().Get<Box>();
  if (now && before) {
    const Vector2 at = box.anchoredPosition() + *now - *before;
    // The sum has y growing upwards like the anchored position, while the map takes places with y
    // growing downwards.
    map->Move(step, {at.x, -at.y});
  }
}
void DialogueMapCard::OnDragEnd(PointerEvent&) {
  if (map) map->Drop(step);
}
void DialogueMapCard::OnDragCancel(PointerEvent&) {
  if (map) map->Abandon();
}

}  // namespace Quelt::Creator
