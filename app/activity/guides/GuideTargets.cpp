/*
 * Turns a target written as "kind:id" into a place to lead to, into words to show, and into
 * options to choose from. Resolve looks the target up afresh on each call and gives nothing while
 * it can't be found, so callers may ask in every frame as things are moved, carried or removed.
 * Things are led to at the floor where one would stand, and items that were taken are followed to
 * whoever has them. The zone tests and distances here decide what counts as having arrived.
 */
#include "app/activity/guides/GuideTargets.h"

#include <map>

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/spots/TakenItem.h"
#include "app/activity/zones/QueltZone.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltParts.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/MyFeet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltSight.h"
#include "app/space/elements/ElementName.h"
#include "app/space/nodes/ElementText.h"
#include "base/AlongGround.h"
#include "base/Text.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Renderer.h"

namespace Quelt::Creator {

namespace {

using Place = GuideTargets::Place;

constexpr float Chest = 1.1f;  // metres above the feet

// Views into the target's text, so they must not outlive it.
struct Parts {
  std::string_view kind, id;
};
// Cuts at the first colon only: "object:a:b" gives "object" and "a:b". Without a colon the whole
// text is the kind and the id is empty.
Parts Split(std::string_view target) {
  const size_t colon = target.find(':');
  return {target.substr(0, colon), colon == target.npos ? std::string_view() : target.substr(colon + 1)};
}

// An id that is no number gives null, just like a player who isn't found.
RoomPlayer* PlayerOf(std::string_view id) {
  const auto actor = Numbers::ParseLong(id);
  return actor ? QueltCreatorNet::WhoIs(Numbers::ToInt<int32_t>(static_cast<double>(*actor))) : nullptr;
}

// Nobody walks on a cupboard or a door.
bool IsFloor(const Collider& met) {
  constexpr float Narrow = 1.5f;  // metres
  const auto* thing = met.node().Above<RuntimeMadeObject>();
  // What belongs to no made object gets exactly the narrowest size allowed and so counts as floor.
  // Of a made one the shorter side decides: a platform of 2 by 2 metres passes, a door of 1 by 0.1
  // does not.
  const Vector3 size = thing ? QueltSight::DrawnArea(&thing->node()).size() : One * Narrow;
  return std::min(size.x, size.z) >= Narrow;
}

// Looks down from 0.1 metres above, so that a floor level with the thing, or slightly above its
// lowest edge, is still met. The thing itself, players and whatever isn't present are passed over.
// With no floor within reach it returns the height it was given, which WhereToStand takes as not
// hanging.
float FloorUnder(Vector3 from, const Node& thing) {
  constexpr float Storey = 4, Sunk = 0.1f;  // metres
  const auto floor = Physics::Nearest({from + Up * Sunk, -Up}, Storey, {Physics::Filter::Usual, Physics::Filter::Pass},
                                      [&](const Collider& met) {
                                        const Node& node = met.node();
                                        return !node.IsBelow(thing) && !node.Above<PlayerNetworkSetup>() &&
                                               Presence::Of(node) == Presence::Here && IsFloor(met);
                                      });
  return floor ? floor->point.y : from.y;
}

// People go to the floor below a sign that hangs high, and stand before the door that is under it.
Vector3 WhereToStand(const Node& thing) {
  constexpr float High = 1.5f, Before = 0.5f;  // metres
  Vector3 place = GuideTargets::Bottom(thing);
  // Towards the player. Without feet it is zero, and both looks below go down at the same spot.
  const Vector3 way = MyFeet() ? HeadingOf(*MyFeet() - place) : Vector3();
  const float below = FloorUnder(place, thing), before = FloorUnder(place + way * Before, thing);
  const bool hangs = below < place.y - 0.05f;
  // Only the height changes, and only when it is more than 1.5 metres above the floor: a sign at
  // 2.4 over a floor at 0 leads to 0, a picture at 1.2 keeps its height. What stands on something
  // ignores the floor before it, or a thing at the edge of a balcony would lead to the storey
  // below.
  if (const float floor = hangs ? std::min(below, before) : below; place.y - floor > High) place.y = floor;
  return place;
}

Place Standing(Node& thing) { return {WhereToStand(thing), &thing}; }

// Where people have carried it.
std::optional<Place> Taken(const QueltItem& item) {
  const TakenItem taken = TakenItem::Of(item);
  const std::optional<Vector3> feet = MyFeet();
  // Reached, so that the guide fades out for the one who carries the item.
  if (taken.isMine) return feet ? std::optional(Place{.position = *feet, .reached = true}) : std::nullopt;
  // Lying about somewhere with nobody holding it: lead to what is seen of it. Otherwise lead to
  // the avatar of the holder, and nowhere if there is none.
  if (taken.seen && !taken.holder) return Standing(*taken.seen);
  const PlayerNetworkSetup* avatar = taken.holder ? AvatarOf(taken.holder) : nullptr;
  return avatar ? std::optional(Place{avatar->node().position(), &avatar->node()}) : std::nullopt;
}

// Two apples at about the same distance would take turns with every step.
std::optional<Place> NearestItem(std::string_view typeOrTag, const Node* before) {
  // With the one before at 5 metres, counted as 4, another has to be nearer than 4 metres to take
  // over.
  constexpr float Clearly = 0.8f;  // of the way to the one before
  const Vector3 from = MyFeet().value_or(Vector3());
  QueltItem* nearest = nullptr;
  float least = std::numeric_limits<float>::max();
  for (QueltItem* item : QueltItem::Present()) {
    if (!item->ShownForMe() || !item->Unit().Is(typeOrTag)) continue;
    const float away = Distance(item->node().position(), from) * (&item->node() == before ? Clearly : 1);
    if (away >= least) continue;
    nearest = item;
    least = away;
  }
  return nearest ? std::optional(Standing(nearest->node())) : std::nullopt;
}

template <class T>
GuideTargets::Options Named(const std::vector<T*>& all, std::string_view kind) {
  GuideTargets::Options options;
  for (const T* one : all) {
    // Without an id nothing could find it again, so it isn't offered.
    if (!one->Id().empty()) options.push_back({.id = std::string(kind) + ":" + one->Id(), .words = one->Name()});
  }
  std::ranges::stable_sort(options, {}, &CreatorPick::Option::words);
  return options;
}

// Shared by Everything and Only, so that hidden elements, those without an id and records neither
// appear nor use up a number.
bool IsThing(const RuntimeMadeObject& element) {
  return element.node().shown() && !element.objectApiID.empty() && !GuideTargets::IsRecord(element);
}

// Three chairs: Chair, Chair 2, Chair 3.
std::string Numbered(const std::string& name, int number) {
  return number > 1 ? name + " " + std::to_string(number) : name;
}

}  // namespace

// The shape, where there is one, is what gets outlined and what the next call receives as before.
// Zones and points give just a place. An unknown kind or a missing target gives nothing.
std::optional<Place> GuideTargets::Resolve(std::string_view target, const Node* before) {
  const auto [kind, id] = Split(target);
  if (kind == "zone") {
    const QueltZone* zone = QueltZone::Find(id);
    if (!zone) return std::nullopt;
    const Bounds bounds = zone->WorldBounds();
    const std::optional<Vector3> feet = MyFeet();
    // The middle of the zone at its lowest height. Being anywhere inside counts as reached,
    // however far the middle is.
    return Place{.position = {bounds.center().x, bounds.min.y, bounds.center().z},
                 .reached = feet && IsIn(*zone, *feet)};
  }
  if (kind == "point") {
    const QueltPoint* point = QueltPoint::Find(id);
    return point ? std::optional(Place{point->Position()}) : std::nullopt;
  }
  if (kind == "char") {
    const QueltCharacter* character = QueltCharacter::Find(id);
    return character ? std::optional(Place{character->node().position(), &character->node()}) : std::nullopt;
  }
  if (kind == "object") {
    // Elements may have an empty objectApiID, so an empty id is turned away before the lookup.
    const RuntimeMadeObject* element = id.empty() ? nullptr : RuntimeMadeObject::WithId(id);
    if (!element) return std::nullopt;
    // Of what is away only items can be followed; any other element has no place until it is back.
    if (Presence::Of(element->node()) != Presence::Away) return Standing(element->node());
    const auto* item = element->node().Get<QueltItem>();
    return item ? Taken(*item) : std::nullopt;
  }
  if (kind == "item" && !id.empty()) return NearestItem(id, before);
  if (kind == "player") {
    const RoomPlayer* player = PlayerOf(id);
    const PlayerNetworkSetup* avatar = player ? AvatarOf(player) : nullptr;
    return avatar ? std::optional(Place{avatar->node().position(), &avatar->node()}) : std::nullopt;
  }
  return std::nullopt;
}

bool GuideTargets::IsIn(const QueltZone& zone, Vector3 feet) {
  return zone.Contains(feet) || zone.Contains(feet + Up * Chest);
}

// Looks at the way between two places, for feet and chest alike, so that it agrees with IsIn on
// zones above the floor.
bool GuideTargets::WentThrough(const QueltZone& zone, Vector3 from, Vector3 to) {
  return zone.Crossed(from, to) || zone.Crossed(from + Up * Chest, to + Up * Chest);
}

// The middle of what is drawn, at its lowest edge, as a node's own position may lie elsewhere.
// With nothing drawn that position has to do.
Vector3 GuideTargets::Bottom(const Node& thing) {
  Bounds drawn;
  if (!UI::QueltParts::DrawnBounds(&thing, drawn)) return thing.position();
  return {drawn.center().x, drawn.min.y, drawn.center().z};
}

// A target that can't be found falls through to the words for nothing chosen. An unknown kind
// gives its bare id, which is empty when there was no colon.
std::string GuideTargets::Say(std::string_view target) {
  if (target.empty() || target == "fromCondition") return QueltLoc::Get("objectives.guide.fromCondition");
  const auto [kind, id] = Split(target);
  if (kind == "zone") {
    if (const QueltZone* zone = QueltZone::Find(id)) return zone->Name();
  } else if (kind == "point") {
    if (const QueltPoint* point = QueltPoint::Find(id)) return UI::QueltDefaultNames::Show(point->Name());
  } else if (kind == "char") {
    if (const QueltCharacter* character = QueltCharacter::Find(id)) return character->Name();
  } else if (kind == "object") {
    if (const RuntimeMadeObject* element = id.empty() ? nullptr : RuntimeMadeObject::WithId(id))
      return ElementName::Shown(*element);
  } else if (kind == "item") {
    return QueltItems::NameOf(id);
  } else if (kind == "player") {
    if (const RoomPlayer* player = PlayerOf(id)) return QueltCreatorNet::NameOf(player);
  } else {
    return std::string(id);
  }
  return QueltLoc::Get("objectives.field.notChosen");
}

GuideTargets::Options GuideTargets::Zones() { return Named(QueltZone::Present(), "zone"); }

// Sorted by the stored names, before these are put into the words that are shown.
GuideTargets::Options GuideTargets::Points() {
  Options points = Named(QueltPoints::All(), "point");
  for (CreatorPick::Option& point : points)
    point.words = QueltLoc::Get("objectives.point", {UI::QueltDefaultNames::Show(point.words)});
  return points;
}

GuideTargets::Options GuideTargets::Characters() { return Named(QueltCharacter::Present(), "char"); }

GuideTargets::Options GuideTargets::Everything() {
  Options all = Zones();
  for (const Options& more : {Points(), Characters()}) all.insert(all.end(), more.begin(), more.end());

  Options things;
  for (const RuntimeMadeObject* element : *RuntimeMadeObject::All) {
    if (IsThing(*element))
      things.push_back({.id = "object:" + element->objectApiID, .words = ElementName::Shown(*element)});
  }
  // Must come before the numbering and must be stable: things of the same name then keep their
  // order in RuntimeMadeObject::All, by which Only counts as well.
  std::ranges::stable_sort(things, {}, &CreatorPick::Option::words);
  std::map<std::string, int> count;
  // The count starts at 0 for a new name, so the first gets 1 and stays without a number.
  for (CreatorPick::Option& thing : things) thing.words = Numbered(thing.words, ++count[thing.words]);
  // What stays in its place comes first: people may carry the others about.
  std::ranges::stable_partition(things, [](const CreatorPick::Option& thing) {
    // Moved only after the numbering, so a fixed "Chair 2" may stand before a "Chair" that people
    // can carry. Within both groups the order by name remains.
    return !RuntimeMadeObject::WithId(thing.id.substr(thing.id.find(':') + 1))->node().Get<QueltItem>();
  });
  all.insert(all.end(), things.begin(), things.end());
  return all;
}

// The single option for a chosen target, or none if it is gone or of a kind without a list here,
// such as items and players. For a thing it counts those of the same name that come earlier, so
// the third of three chairs gets 3 without the whole list being built.
GuideTargets::Options GuideTargets::Only(std::string_view target) {
  const auto [kind, id] = Split(target);
  Options like = kind == "zone" ? Zones() : kind == "point" ? Points() : kind == "char" ? Characters() : Options();
  std::erase_if(like, [&](const CreatorPick::Option& option) { return option.id != target; });
  const RuntimeMadeObject* element = kind == "object" ? RuntimeMadeObject::WithId(id) : nullptr;
  if (!element || !IsThing(*element)) return like;
  int number = 1;
  for (const RuntimeMadeObject* other : *RuntimeMadeObject::All) {
    if (other == element) break;
    if (ElementName::Of(*other) == ElementName::Of(*element) && IsThing(*other)) ++number;
  }
  return {{.id = std::string(target), .words = Numbered(ElementName::Shown(*element), number)}};
}

// Zones, points and characters have options of their own and would be offered twice as things. A
// text counts as a record only while nothing is drawn below its node; an element without data
// fails the cast and is none.
bool GuideTargets::IsRecord(const RuntimeMadeObject& element) {
  const Node& node = element.node();
  if (node.Get<QueltZone>() || node.Get<QueltPoint>() || node.Get<QueltCharacter>()) return true;
  return dynamic_cast<const TPTexte*>(element.objectData.get()) && !node.Below<Renderer>();
}

bool GuideTargets::OnOneFloor(Vector3 a, Vector3 b) { return std::abs(a.y - b.y) <= OneFloor; }

// On one floor height is left out, so that something on a shelf is reached by standing under it.
// Between floors it counts, or a target straight overhead would be 0 metres away and pass as
// reached.
float GuideTargets::Away(Vector3 from, Vector3 to) {
  return OnOneFloor(from, to) ? FlatDistance(from, to) : Distance(from, to);
}

}  // namespace Quelt::Creator
