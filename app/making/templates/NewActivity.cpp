#include "app/making/templates/NewActivity.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/templates/QueltSceneTemplates.h"
#include "app/people/moving/FreeFloor.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

namespace {

constexpr std::string_view Zone = "zone";
constexpr float BetweenZones = 6, Between = 1.2f;  // metres
constexpr float Chest = 1.1f;

bool Sees(Vector3 from, Vector3 to) {
  const Vector3 way = to - from;
  return way.Length() < 0.1f || !CreatorEdit::Meet({from + Up * Chest, way.Unit()}, way.Length());
}

}  // namespace

NewActivity::NewActivity() : from_(CreatorEdit::NewSpot(0, 0)) {
  scene_.env = SceneTemplate::Place();
  for (const RuntimeMadeObject* zone : QueltRecords::All(Zone))
    standing_.push_back({std::string(Zone), zone->node().position()});
}

Vector3 NewActivity::FreePlace(std::string_view kind, float ahead, float aside) const {
  const Vector3 wanted = from_.place + Quaternion::Around(Up, from_.heading) * Vector3{aside, 0, ahead};
  const auto apart = [&](Vector3 place) {
    return std::ranges::none_of(standing_, [&](const Standing& other) {
      const float least = kind == Zone && other.kind == Zone ? BetweenZones : Between;
      return Distance(other.place, place) < least;
    });
  };
  const auto open = [&](Vector3 place) { return apart(place) && Sees(from_.place, place); };
  if (const auto place = FreeFloor::Near(wanted, open)) return *place;
  if (const auto place = FreeFloor::Near(wanted, apart)) return *place;
  return CreatorEdit::Floor(wanted);
}

std::string NewActivity::Add(std::string_view kind, const std::string& name, Json block, float ahead, float aside) {
  block["name"] = name;
  const Vector3 place = FreePlace(kind, ahead, aside);
  const auto record =
      QueltRecords::New(kind, std::move(block), name, place, Quaternion::Around(Up, from_.heading + 180));
  standing_.push_back({std::string(kind), place});
  const std::string id = record->randomNumber.value_or("");
  scene_.objects.push_back(
      {.id = id, .kind = std::string(kind), .name = name, .type = "TPTexte", .data = Record::ToTree(*record)});
  return id;
}

std::string NewActivity::AddArea(const std::string& page, UnifiedBlock starts) {
  const std::string zone = Add(Zone, NameOfNext(Zone), Json::object(), 5);
  AddPage(page, {QueltFlowWriter::WhenEntersZone(zone, {std::move(starts)})});
  return zone;
}

void NewActivity::AddPage(std::string name, Blocks roots) {
  scene_.pages.push_back(
      Record::ToTree(UnifiedPageDocument{.PageName = std::move(name), .AutoStart = true, .Roots = std::move(roots)}));
}

std::string NewActivity::NameOfNext(std::string_view kind) const {
  const auto made = std::ranges::count(scene_.objects, kind, &SceneTemplate::Element::kind);
  return UI::QueltLoc::Get("ready.new." + std::string(kind),
                           {static_cast<int>(QueltRecords::All(kind).size()) + static_cast<int>(made) + 1});
}

NewActivity::Next NewActivity::SeeScripts() { return {"ideas.next.seeFlow", "bolt", Action<>(&CreatorLinks::Flow)}; }

NewActivity::Next NewActivity::TryIt() { return {"check.try", "play_arrow", Action<>(&QueltSceneCheck::Try)}; }

NewActivity::Next NewActivity::Show(std::string key, std::string icon, std::string element) {
  return {std::move(key), std::move(icon), Action<>([id = std::move(element)] {
            if (RuntimeMadeObject* made = RuntimeMadeObject::WithId(id))
              CreatorEdit::SelectNew(*made, {}, true).Forget();
          })};
}

Task<bool> NewActivity::Place(std::string name) const {
  return QueltSceneTemplates::Place(std::make_shared<const SceneTemplate>(scene_), std::move(name));
}

}  // namespace Quelt::Creator
