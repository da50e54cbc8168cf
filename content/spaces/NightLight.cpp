#include "content/spaces/NightLight.h"

#include "base/data/Assets.h"
#include "engine/render/Renderer.h"

namespace {

Vector3 LightFrom(const Json& v) { return {v[0].get<float>(), v[1].get<float>(), v[2].get<float>()}; }
Color ColourFrom(const Json& hex) {
  return Color::Hex(static_cast<uint32_t>(std::stoul(hex.get<std::string>().substr(1), nullptr, 16)));
}
Vector3 By(Vector3 a, Vector3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }

Harmonics By(Harmonics light, Vector3 share) {
  for (Vector3& value : light.c) value = By(value, share);
  return light;
}

// Clouds let the moon through in places some metres wide: elsewhere, lawns and hedges are darker.
float Moonlight(Vector3 place) {
  constexpr float Dark = 0.5f, Bright = 3.2f;
  const float across = std::sin(0.42f * place.x + 1.4f * std::sin(0.27f * place.z)),
              along = std::sin(0.36f * place.z + 1.1f * std::sin(0.33f * place.x) + 1.2f);
  return Lerp(Dark, Bright, SmoothStep(-0.35f, 0.9f, across * along));
}

constexpr float LitAround = 12;  // metres around the house that it lights

}  // namespace

NightLight* NightLight::On(Node& space, const std::string& name) {
  if (auto* known = space.Get<NightLight>()) return known;
  const std::optional<std::string> text = Assets::Read("worlds/night/" + name + ".json");
  if (!text) return nullptr;
  const Json plan = ReadJson(*text).OrDefault();
  return &space.Add<NightLight>([&](NightLight& made) {
    made.inside_ = LightFrom(plan["inside"]);
    made.garden_ = LightFrom(plan["garden"]);
    made.people_ = plan["people inside"];
    made.peopleOutside_ = LightFrom(plan["people in the garden"]);
    const Json& moon = plan["moon"];
    made.moon_ = {LightFrom(moon["from"]),
                  LightFrom(moon["soft"]),
                  LightFrom(moon["rim"]),
                  ColourFrom(moon["colour"]),
                  moon["strength"],
                  moon["height"],
                  moon["mist"]};
    for (const char* kind : {"lamps", "windows"}) {
      const Json& lamps = plan[kind];
      const Color colour = ColourFrom(lamps["colour"]);
      const Vector3 light{ToLinear(colour.r), ToLinear(colour.g), ToLinear(colour.b)};
      for (const Json& at : lamps["at"]) {
        const Vector3 place = LightFrom(at);
        made.lamps_.push_back({{-place.x, place.y, place.z},
                               light * at[3].get<float>(),
                               lamps["reach"],
                               lamps["size"],
                               lamps.value("outwards", false)});
      }
    }
    made.HangHalos(plan["bulbs"], ColourFrom(plan["lamps"]["colour"]));
  });
}

// The air shines around each bulb. They are particles that never move: all of them are one mesh, and the device turns
// them towards whoever looks.
void NightLight::HangHalos(const Json& bulbs, Color colour) {
  const float size = bulbs["halo"], strength = bulbs["strength"];
  const Own<Material> shine = Material::Of("Sprites/Particles");
  shine->Set("_Fade", Vector4{0, 0, 1, 0});  // added to what is behind
  const auto mesh = Make<Mesh>("Halos");
  std::vector<Vector4> lives;
  for (const Json& at : bulbs["at"]) {
    const Vector3 place = LightFrom(at);
    mesh->positions.insert(mesh->positions.end(), 3, {-place.x, place.y, place.z});
    lives.insert(lives.end(), 3, {-1, 2, size, 0});
  }
  const size_t corners = lives.size();
  mesh->normals.resize(corners);
  mesh->colors.assign(corners, colour.WithAlpha(strength));
  mesh->uv[0] = lives;
  std::vector<uint32_t> indices(corners);
  std::iota(indices.begin(), indices.end(), 0u);
  mesh->SetTriangles(std::move(indices));
  mesh->Changed();
  halos_ = node().AddChild("Halos");
  halos_->Add<MeshRenderer>([&](MeshRenderer& made) {
    made.SetMesh(mesh);
    made.SetMaterial(shine);
    made.shadows = Shadows::Off;
  });
}

float NightLight::Lamp::Falling(Vector3 way) const {
  const float square = way.LengthSquared(), near = square / (reach * reach), end = 1 - near * near;
  if (near >= 1) return 0;
  const float ahead = outwards ? std::max(0.0f, -way.z) / std::sqrt(square + 0.01f) : 1;
  return ahead * end * end / (1 + square / (size * size));
}

// It also creeps a little around edges, and shines through the shade around it.
Vector3 NightLight::FromLamps(Vector3 place, Vector3 normal) const {
  constexpr float Wrap = 0.35f, Shade = 0.45f, Through = 1.6f;  // metres from the bulb
  Vector3 sum;
  for (const Lamp& lamp : lamps_) {
    const Vector3 way = lamp.at - place;
    const float near = lamp.Falling(way);
    if (near <= 0) continue;
    if (!lamp.outwards) sum += lamp.light * (Through * (1 - SmoothStep(0.7f * Shade, Shade, way.Length())));
    sum += lamp.light * (near * std::max(0.0f, (Dot(normal, way.Unit()) + Wrap) / (1 + Wrap)));
  }
  return sum;
}

void NightLight::Show(bool night) {
  halos_->SetActive(night);
  if (surfaces_.empty()) {
    for (MeshRenderer* shown : node().AllBelow<MeshRenderer>()) {
      if (shown->mesh() && shown->material() && shown->material()->shader().name() == "Standard/Painted")
        surfaces_.push_back({Ref<MeshRenderer>(shown), shown->mesh()->uv[1].values});
    }
    if (!Environment::Now().grids.empty()) house_ = Environment::Now().grids.front().area;
  }
  for (const Surface& surface : surfaces_) {
    if (!surface.shown) continue;
    Mesh& mesh = *surface.shown->mesh();
    // Floors have a picture of their light; at their corners lies only what the lamps add.
    const bool floor = surface.day.empty();
    Material& material = *const_cast<Material*>(surface.shown->material());
    const Vector3 share = night ? inside_ : One;
    if (floor) material.Set("_GroundShare", Vector4{share.x, share.y, share.z, 0});
    if (!night) {
      mesh.uv[1].values = surface.day;
    } else {
      const Matrix4 world = surface.shown->node().world();
      std::vector<Vector3> light(mesh.positions.size());
      for (size_t i = 0; i < light.size(); ++i) {
        const Vector3 place = world.Point(mesh.positions[i]);
        const Vector3 day =
            floor ? Vector3{} : Vector3{surface.day[i * 3], surface.day[i * 3 + 1], surface.day[i * 3 + 2]};
        const Vector3 normal = mesh.normals[i];
        light[i] = By(day, house_.Contains(place) ? inside_ : garden_ * Moonlight(place)) + FromLamps(place, normal);
        // What turns towards the moon has a bright rim: hedges and crowns stand out from the dark behind them.
        if (!floor && !house_.Contains(place))
          light[i] += moon_.rim * std::pow(std::max(0.0f, Dot(normal, moon_.from.Unit())), 5.0f);
      }
      mesh.uv[1] = light;
    }
    mesh.Changed();
  }
}

std::vector<LightGrid> NightLight::Grids(const std::vector<LightGrid>& day, const Harmonics& garden) const {
  LightGrid inside = day.front(), outside;
  for (Harmonics& light : inside.points) light = By(light, inside_ * people_);
  AddLamps(inside);
  // Who comes nearer to the house gets more of its light: one value for the whole terrace can't say that.
  outside.area = inside.area;
  outside.area.min -= Vector3{LitAround, 3, LitAround};
  outside.area.max += Vector3{LitAround, 3, LitAround};
  const Vector3 low = outside.area.min, high = outside.area.max;
  for (float x = low.x; x <= high.x; x += 2) outside.x.push_back(x);
  for (float z = inside.area.max.z; z <= high.z; z += 1.5f) outside.z.push_back(z);
  outside.y = {0.2f, 1.6f};
  outside.points.assign(outside.x.size() * outside.y.size() * outside.z.size(), Garden(garden));
  AddLamps(outside);
  return {inside, outside};
}

void NightLight::AddLamps(LightGrid& grid) const {
  size_t at = 0;
  for (float y : grid.y) {
    for (float z : grid.z) {
      for (float x : grid.x) {
        Harmonics& light = grid.points[at++];
        for (const Lamp& lamp : lamps_) {
          const Vector3 way = lamp.at - Vector3{x, y, z};
          if (const float near = lamp.Falling(way); near > 0) light.Add(way, lamp.light * (near * Pi));
        }
      }
    }
  }
}

// Lamps of the house light one side of whoever stands before it. The moon, across from them, lights the other one.
Harmonics NightLight::Garden(Harmonics day) const {
  day = By(day, peopleOutside_);
  day.Add(moon_.from, moon_.soft * Pi);
  return day;
}
