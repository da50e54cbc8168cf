/*
 * The inspector page of a seat, and the way a thing becomes one. Making a seat spreads one place
 * over the thing's drawn bounds and writes the record; the page then lists a card for each place,
 * and what they change goes through Edit into the SeatBlock. The seat's highlight is the shared
 * choice: Pick sets it, Restyle opens the matching card and SeatHandles puts its handles there.
 * Places are stored in the thing's own measure with a yaw relative to it, so points found in the
 * world are converted first.
 */
#include "app/activity/seats/SeatTab.h"

#include "app/activity/seats/QueltSitting.h"
#include "app/activity/seats/SeatHandles.h"
#include "app/activity/seats/SeatStandButton.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltParts.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/nodes/DrawnSurface.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"
#include "engine/physics/Physics.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

constexpr float SeatHeight = 0.52f, OverSeat = 0.1f, Beside = 0.6f, SeesTo = 30, Turn = 15;  // metres, degrees
// A scale near zero is replaced by 1 because typed centimetres are divided by it.
float Safe(float scale) { return std::abs(scale) < 0.00001f ? 1 : scale; }
// Brings an angle to the range from 0 up to 360: -90 becomes 270, and 360 becomes 0.
float PositiveDegrees(float degrees) { return degrees - 360 * std::floor(degrees / 360); }

void MakeSeat(RuntimeMadeObject& object, const ObjectRole::Done& done) {
  SeatBlock block;
  // The block starts empty, and Spread fills in its one place before the record is written.
  SeatTab::Spread(object.node(), block, 1);
  QueltRecords::Write(object, QueltSeat::Kind, Record::ToTree(block, Record::Blocks));
  QueltToasts::ShowKey("seats.made", ToastKind::Success);
  done(true);
}

// Around all that is drawn of a thing, in its own measure.
Bounds LocalBounds(const Node& thing) {
  Bounds bounds;
  // Each mesh's bounds go through the world into the thing's own space, so children that are
  // moved, turned or scaled count where they are drawn.
  const Matrix4 into = thing.world().Inverse();
  for (const Renderer* shown : UI::QueltParts::Shapes(&thing)) {
    if (shown->mesh() && !shown->mesh()->bounds.Empty())
      bounds.Add(shown->mesh()->bounds.Transformed(into * shown->node().world()));
  }
  // A thing with nothing drawn is treated as a cube one unit wide around its origin, which gives
  // Spread a size to work with.
  return bounds.Empty() ? Bounds{One * -0.5f, One * 0.5f} : bounds;
}

// Nobody sits inside a box: where a thing has nothing lower, they sit on top of it.
Vector3 OnTop(const Node& thing, Vector3 place) {
  constexpr float Lower = 0.3f, Highest = 10, Cushion = 0.25f, Thin = 0.01f;  // metres
  const Vector3 hips = thing.world().Point(place);
  std::optional<Vector3> seat;
  // Looks down from high above and goes on just below each surface met, down to 0.3 metres under
  // the hips, so seat ends as the lowest surface found. Thin keeps the next ray from meeting the
  // same surface again.
  for (float from = hips.y + Highest; from > hips.y - Lower;) {
    const auto met = DrawnSurface::Meet(thing, {{hips.x, from, hips.z}, -Up}, from - hips.y + Lower);
    if (!met) break;
    seat = met->point;
    from = met->point.y - Thin;
  }
  // With hips at 0.5 metres, a lowest surface at 1.0 is more than the cushion's 0.25 above them,
  // so they move to 1.1. If a chair has its seat at 0.45 below a higher rail, the place stays.
  return seat && seat->y > hips.y + Cushion ? thing.world().Inverse().Point(*seat + Up * OverSeat) : place;
}

struct Spot {
  Vector3 hips;
  float yaw;  // from where the thing looks
};

// The point on the seat that the maker looks at; people who sit there face the maker. Colliders are often only a box
// around the seat, or missing: they count only where nothing is drawn.
std::optional<Spot> Looked(const Node& thing) {
  const Node* eye = QueltViewer::Eye();
  if (!eye) return std::nullopt;
  const Ray sight{eye->position(), eye->forward()};
  std::optional<float> away = DrawnSurface::DistanceTo(thing, sight, SeesTo);
  if (!away) {
    const auto hit = Physics::Nearest(sight, SeesTo, {.triggers = Physics::Filter::Pass},
                                      [&](const Collider& one) { return one.node().IsBelow(thing); });
    if (hit) away = hit->distance;
  }
  if (!away) return std::nullopt;
  const Vector3 point = sight.At(*away), way = eye->position() - point;
  const float own = thing.rotation().ToEuler().y;
  // Looking from almost straight above gives no direction, so the place then faces the way the
  // thing does.
  const float yaw = way.x * way.x + way.z * way.z > 0.0001f ? std::atan2(way.x, way.z) * ToDegrees - own : 0;
  // Steps of 15 degrees, relative to the thing: an eye at 100 degrees from a thing turned by 30
  // gives 70, which becomes 75.
  return Spot{point + Up * OverSeat, PositiveDegrees(Numbers::Round(yaw / Turn) * Turn)};
}

}  // namespace

void SeatTab::Register() {
  QueltInspectorTabs::Register<SeatTab>();
  QueltObjectRoles::Register({.id = QueltSeat::Kind,
                              .icon = "chair",
                              .titleKey = "roles.seat",
                              .lineKey = "roles.seat.line",
                              .tabId = QueltSeat::Kind,
                              .order = 45,
                              .used = true,
                              .can = &QueltRecords::CanBecomeFixed,
                              .make = &MakeSeat});
}

// Lays the places out in a row across the side that is turned to the maker. Existing positions and
// yaws are overwritten.
void SeatTab::Spread(const Node& thing, SeatBlock& block, size_t places) {
  const Bounds box = LocalBounds(thing);
  const Vector3 middle = box.center(), half = box.size() * 0.5f;
  float facing = 0;
  if (const Node* eye = QueltViewer::Eye()) {
    const Vector3 way = thing.rotation().Inverse() * (eye->position() - thing.world().Point(middle));
    // Picks the nearest of the thing's four sides, in its own directions, and its front if there
    // is no eye.
    facing = std::abs(way.x) > std::abs(way.z) ? (way.x > 0 ? 90.0f : 270.0f) : way.z >= 0 ? 0.0f : 180.0f;
  }
  const Vector3 across = Quaternion::Around(Up, facing) * Right, ahead = Quaternion::Around(Up, facing) * Forward;
  // The box's size along the row and along the view. As facing is a quarter turn, this comes down
  // to swapping x and z where needed.
  const float width = 2 * (half.x * std::abs(across.x) + half.z * std::abs(across.z)),
              depth = 2 * (half.x * std::abs(ahead.x) + half.z * std::abs(ahead.z));
  // The usual height is in metres, so it is divided by the scale, and it is cut to 65 percent of
  // the box. A box 0.6 high at scale 1 gives 0.39 instead of 0.52.
  const float height = std::min(SeatHeight / std::max(std::abs(thing.worldScale().y), 0.0001f), 0.65f * 2 * half.y);
  // The list is cut or filled at its end rather than built anew, so that the places that stay keep
  // the people on them.
  const size_t count = std::clamp<size_t>(places, 1, SeatBlock::MostPlaces);
  while (block.places.size() > count) block.Remove(block.places.size() - 1);
  while (block.places.size() < count) block.Add({});
  for (size_t i = 0; i < count; ++i) {
    // Each place gets the middle of an equal part of the row, drawn in by a tenth: three places
    // come to -0.3, 0 and 0.3 of the width. A single one sits in the middle.
    const float share = count < 2 ? 0 : ((static_cast<float>(i) + 0.5f) / static_cast<float>(count) - 0.5f) * 0.9f;
    // The places are also moved forward by 8 percent of the depth before OnTop checks for
    // something solid above them.
    block.places[i].SetLocal(OnTop(thing, Vector3{middle.x, middle.y - half.y + height, middle.z} +
                                              across * (width * share) + ahead * (0.08f * depth)));
    block.places[i].yaw = facing;
  }
}

// ---- the page

void SeatTab::Show(Node& page, QueltSeat& seat) {
  cards_.clear();
  const SeatBlock block = seat.block();
  // Set right before the handles are shown and the cards styled, since places may have gone since
  // the page was last built.
  if (seat.highlight < 0 || seat.highlight >= seat.PlaceCount()) seat.highlight = block.places.empty() ? -1 : 0;
  SeatHandles::Showing(seat);
  CreatorUI::Hint(page, "seats.hint2");
  FormRows(page, 130).Choose("seats.who", Interactables::Who::Choices(), block.who,
                             {this, [this](const std::string& who) { Edit([&](SeatBlock& now) { now.who = who; }); }});
  CreatorUI::Overline(page, "seats.places");
  for (int i = 0; i < seat.PlaceCount(); ++i) AddPlaceCard(page, i);
  CreatorUI::Button(page, "seats.add", ButtonVariant::Ghost, "add", {this, &SeatTab::AddPlace}, ControlSize::Small,
                    "seats.add.tip")
      .SetInteractable(block.places.size() < SeatBlock::MostPlaces);
  // Has to come after the cards are added, as it closes the exact fields of all but the chosen
  // one.
  Restyle();
  Factory::FillWidth(CreatorUI::Button(
      page, "seats.spread", ButtonVariant::Ghost, "swap_vert",
      {this, [this] { Edit([&](SeatBlock& now) { Spread(feature()->node(), now, now.places.size()); }, true); }},
      ControlSize::Small, "seats.spread.tip"));
  Factory::Divider(page);
  Factory::FillWidth(CreatorUI::Button(page, "seats.stop", ButtonVariant::Ghost, "delete",
                                       {this,
                                        [this] {
                                          // The seat may be gone by the time a button is pressed,
                                          // so the actions on this page ask for it again.
                                          if (!feature()) return;
                                          feature()->Remove();
                                          QueltToasts::ShowKey("seats.stopped");
                                        }},
                                       ControlSize::Small, "seats.stop.tip"));
  // The mark is cleared even if there is nothing to scroll to, so a later rebuild doesn't jump.
  // The layout is brought up to date first because a new card has no proper position until then.
  if (!std::exchange(added_, false) || cards_.empty()) return;
  Layout::Update();
  UI::QueltTabKey::ScrollIntoView(cards_.back().card.Get(), 0);
}

void SeatTab::Tick(RuntimeMadeObject&) {
  // Renews the claim on the handles, which would vanish after 0.7 seconds without it.
  if (feature()) SeatHandles::Showing(*feature());
}

void SeatTab::AddPlaceCard(Node& page, int place) {
  Box& card = CreatorUI::Card(page, "Place_" + std::to_string(place), ColorRole::SurfaceSunken, 12, 10);
  Image& face = *card.node().Get<Image>();
  // The whole card is a button that picks its place, with its face taking the clicks.
  card.node().Add<::Button>([&](::Button& made) {
    made.target = face;
    made.tinted = false;
    made.clicked.Listen(Action<>(this, [this, place] { Pick(place); }));
  });
  UI::QueltTooltipTarget::Explain(&face, "seats.pick.tip");
  Box& head = CreatorUI::Row(card, "Head", 10, 36);
  CreatorUI::Pill(head, std::to_string(place + 1), CreatorUI::C(ColorRole::SurfaceRaised),
                  CreatorUI::C(ColorRole::TextPrimary), TextRole::BodyStrong);
  Factory::Size(CreatorUI::Label(head, "seats.place", TextRole::BodyStrong, ColorRole::TextPrimary, {place + 1}), -1,
                24, 1);
  CreatorUI::Button(head, "seats.try", ButtonVariant::Secondary, "chair",
                    {this,
                     [this, place] {
                       if (!feature()) return;
                       Pick(place);
                       // Asked at the moment of the click, since somebody else may have sat down
                       // after the card was built. The place is picked either way.
                       if (feature()->Taken(place)) return QueltToasts::ShowKey("seats.try.taken");
                       SeatStandButton::Ensure();
                       QueltSitting::SitDown(*feature(), place);
                     }},
                    ControlSize::Small, "seats.try.tip");
  CreatorUI::IconButton(head, "Here", "pin_drop", "seats.here.tip",
                        {this,
                         [this, place] {
                           if (!feature()) return;
                           Pick(place);
                           const auto spot = Looked(feature()->node());
                           if (!spot) return QueltToasts::ShowKey("seats.here.miss", ToastKind::Warning);
                           const Vector3 local = feature()->node().world().Inverse().Point(spot->hips);
                           Edit(
                               [&](SeatBlock& now) {
                                 // The position was fixed when the card was made, so it is checked
                                 // against the list as it is now.
                                 if (static_cast<size_t>(place) >= now.places.size()) return;
                                 now.places[static_cast<size_t>(place)].SetLocal(local);
                                 now.places[static_cast<size_t>(place)].yaw = spot->yaw;
                               },
                               true);
                         }},
                        ControlSize::Small);
  // The last place can't be removed here, and Remove refuses it too: a seat keeps at least one.
  CreatorUI::IconButton(head, "Remove", "delete", "seats.remove", {this, [this, place] { Remove(place); }},
                        ControlSize::Small)
      .SetInteractable(feature()->PlaceCount() > 1);
  Box& more = CreatorUI::Column(card, "Exact", 8);
  CreatorUI::Label(more, "seats.selected", TextRole::Caption, ColorRole::Accent);
  AddExact(CreatorUI::Foldout(more, "seat.exact", "seats.exact", 8), place);
  cards_.push_back({card, Ref<Node>(more.node())});
}

void SeatTab::AddExact(Node& fold, int place) {
  // Needs a living seat and a valid position, which holds while the page is being built from that
  // seat.
  const SeatPlace now = feature()->block().places[static_cast<size_t>(place)];
  const Vector3 local = now.Local(), scale = feature()->node().worldScale();
  const auto row = [&](const char* key, float shown, auto set) {
    const auto say = [](float number) { return UI::QueltNumbers::Say(number, "0.##"); };
    // Holds the number last shown, shared between the copies of this callback, so that each
    // compares with the latest value.
    const auto take = [this, place, say, set, counts = std::make_shared<float>(Numbers::Round(shown))](
                          std::optional<float> typed, std::string& words) {
      const std::shared_ptr<float> last = counts;  // the page may be built anew meanwhile
      // A field left as it was writes nothing. Otherwise the rounding for display would creep into
      // the stored value.
      if (typed && std::abs(*typed - *last) >= 0.001f) {
        Edit([&](SeatBlock& block) {
          if (static_cast<size_t>(place) < block.places.size())
            *last = set(block.places[static_cast<size_t>(place)], *typed);
        });
      }
      // Text that is no number, or an edit that found no place, brings back the last good value.
      words = say(*last);
    };
    FormRows::NumberField(CreatorUI::LabelledRow(fold, key, 150), say(Numbers::Round(shown)), {this, take}, -1, "", 36);
  };
  const auto axis = [&](const char* key, int at) {
    // Shown in real centimetres: 0.45 at scale 2 reads as 90, and typing 100 stores 100 / 100 / 2
    // = 0.5.
    row(key, local[at] * scale[at] * 100, [at, size = Safe(scale[at])](SeatPlace& changed, float centimetres) {
      // Starts from the place as it is now, so the other two directions keep changes made since
      // the page was built.
      Vector3 moved = changed.Local();
      moved[at] = centimetres / 100 / size;
      changed.SetLocal(moved);
      return centimetres;
    });
  };
  axis("seats.sideways", 0);
  axis("seats.forwardCm", 2);
  axis("seats.heightCm", 1);
  row("seats.facing", now.yaw,
      [](SeatPlace& changed, float degrees) { return changed.yaw = PositiveDegrees(degrees); });
}

void SeatTab::Restyle() {
  for (size_t i = 0; i < cards_.size(); ++i) {
    // Cards can be gone while their entries are still in the list.
    if (!cards_[i].card || !feature()) continue;
    const bool chosen = static_cast<int>(i) == feature()->highlight;
    ShowChosen(*cards_[i].card, chosen);
    if (cards_[i].more) cards_[i].more->SetActive(chosen);
  }
}

void SeatTab::Pick(int place) {
  if (!feature()) return;
  // The choice lives on the seat and not in its record, so picking a place changes nothing that is
  // saved.
  feature()->highlight = place;
  SeatHandles::Showing(*feature());
  Restyle();
}

void SeatTab::AddPlace() {
  if (!feature() || feature()->block().places.size() >= SeatBlock::MostPlaces) return;
  const Node& thing = feature()->node();
  const SeatBlock& block = feature()->block();
  // The last place serves as the pattern, which gives the new one the same height and facing if
  // the maker looks elsewhere.
  SeatPlace added = block.places.empty() ? SeatPlace() : block.places.back();
  // A copied key would make two places count as the same one for whoever holds it.
  added.key.reset();
  if (const auto spot = Looked(thing)) {
    added.SetLocal(thing.world().Inverse().Point(spot->hips));
    added.yaw = spot->yaw;
  } else if (!block.places.empty()) {
    // The step of 0.6 metres goes to the side of the last place and is worked out in the world,
    // then brought into the thing's own measure, so the distance doesn't depend on the thing's
    // scale.
    const Vector3 step = thing.rotation() * Quaternion::Around(Up, added.yaw) * Vector3{Beside, 0, 0};
    added.SetLocal(added.Local() + thing.world().Inverse().Direction(step));
  }
  // The present count is the position the new place will get. It is set before the edit, so a page
  // built afterwards opens that card.
  feature()->highlight = feature()->PlaceCount();
  added_ = true;
  Edit([&](SeatBlock& now) { now.Add(added); }, true);
}

void SeatTab::Remove(int place) {
  if (!feature() || feature()->PlaceCount() < 2) return;
  int& chosen = feature()->highlight;
  // Keeps the choice on the same place when one before it goes: with 2 chosen, removing 0 gives 1
  // and removing 3 leaves 2. Removing the chosen one picks its predecessor.
  if (place <= chosen) --chosen;
  // The seat still has the place at this point, so the last position after the removal is the
  // count less 2.
  chosen = std::clamp(chosen, 0, feature()->PlaceCount() - 2);
  Edit([&](SeatBlock& now) { now.Remove(static_cast<size_t>(place)); }, true);
}

}  // namespace Quelt::Creator
