/*
 * Gives off particles by chance and hands them to the graphics card as corners that tell how each
 * one began, not where it is now. Advance works out which births have fallen due since it last
 * ran, and Bear writes each of them into a ring of corners. List runs Advance, has Upload send
 * what Bear changed, and adds the stream to the draw list together with the present time. Ring and
 * counts lie in Flight, which Flying makes at first need and Clear drops.
 */
#include "engine/render/ParticleRenderer.h"

#include "base/PerRun.h"
#include "base/Random.h"
#include "engine/device/VertexStream.h"
#include "engine/render/DrawList.h"
#include "engine/render/Environment.h"
#include "engine/render/Light.h"
#include "engine/scene/Clock.h"

// The particles in the air. Each of them keeps its place among the corners until it has gone.
struct ParticleRenderer::Flight {
  // The last entry reads four floats from born on, so born, life, size and chance must stay
  // neighbours in Corner, in this order.
  VertexStream stream{{{0, 3, VertexField::Float, offsetof(Corner, place)},
                       {1, 3, VertexField::Float, offsetof(Corner, way)},
                       {3, 4, VertexField::Share, offsetof(Corner, color)},
                       {4, 4, VertexField::Float, offsetof(Corner, born)}},
                      sizeof(Corner)};
  std::vector<Corner> corners;
  // These and the two below count corners, not particles, so they move in steps of three.
  size_t next = 0, sent = 0;        // where the next one begins, how many the device knows
  size_t changed = 0, changes = 0;  // from where on, and how many, since the last were sent
  double zero = Clock::Time();      // its times count from here
  bool plays = false;
  double started = 0, until = 0;  // when it began to give them off, and what of that is done
  double last = 0;                // when the last one has gone
  float owed = 0;                 // parts of one that is still to come
  Bounds places, placesBefore;    // where they began, in the world: newly, and before that
  double turned = 0;              // when the newer ones became those before
};

// One material for each shape, made at the first call. A failed load leaves the place empty, so
// the next call tries again.
Own<Material> ParticleRenderer::Surface(Shape shape) {
  static PerRun<std::array<Own<Material>, 6>> made;
  Own<Material>& material = made.Get()[static_cast<size_t>(shape)];
  if (material) return material;
  material = Material::Of("Sprites/Particles");
  if (!material) return nullptr;
  constexpr std::string_view Words[] = {"", "_FLAKE", "_DROP", "_RING", "_FLAME", "_STAR"};
  const std::string_view word = Words[static_cast<size_t>(shape)];
  if (!word.empty()) material->SetKeyword(word, true);
  if (shape == Shape::Flake) material->Set("_ZWrite", 1);  // they cover each other, whatever their order
  return material;
}

ParticleRenderer::Flight& ParticleRenderer::Flying() const {
  if (!*flight_) *flight_ = std::make_shared<Flight>();
  return **flight_;
}

// ---- playing

void ParticleRenderer::OnEnable() {
  Renderer::OnEnable();
  SetLook(look_);
  if (playsOnStart) Play();
}

void ParticleRenderer::SetLook(const Look& look) {
  look_ = look;
  look_.life.from = std::max(look_.life.from, 0.01f);
  look_.life.to = std::max(look_.life.to, look_.life.from);
  // Advance steps looping bursts on by this, which would never end with 0.
  look_.duration = std::max(look_.duration, 0.01f);
  values_.Set("_Late", look_.late);
  values_.Set("_Force", Vector4{look_.force.x, look_.force.y, look_.force.z, std::max(look_.drag, 0.0f)});
  values_.Set("_Grow", Vector4{look_.grow, look_.grown, look_.length, 0});
  values_.Set("_Fade", Vector4{look_.appears, look_.goes, look_.glow, 0});
  values_.Set("_Stir", Vector4{look_.sway, look_.spin, 0, 0});
  MarkBounds();
}

bool ParticleRenderer::playing() const {
  const Flight* flight = flight_->get();
  return flight && flight->plays && (look_.loops || Clock::Time() < flight->started + look_.duration);
}

bool ParticleRenderer::shows() {
  if (!*flight_) return false;
  Advance(Clock::Time());
  return playing() || Clock::Time() < (*flight_)->last;
}

void ParticleRenderer::Play() {
  if (playing()) return;
  Flight& flight = Flying();
  // A look that has begun starts one longest life in the past, so the next Advance fills the air:
  // with lives up to 3 seconds and a rate of 10, about 30 at once.
  flight.started = Clock::Time() - (look_.begun && look_.loops ? look_.life.to : 0);
  flight.until = flight.started - 1e-6;  // the first moment counts too
  flight.owed = 0;
  flight.plays = true;
  MarkBounds();
}

void ParticleRenderer::Stop() {
  if (!*flight_) return;
  // What is due up to now is still given off, for Advance does nothing once plays is false.
  Advance(Clock::Time());
  (*flight_)->plays = false;
}

void ParticleRenderer::Clear() { *flight_ = nullptr; }

void ParticleRenderer::Emit(int count) {
  for (int i = 0; i < count; ++i) Bear(Clock::Time());
  MarkBounds();
}

// ---- being born

// Nobody looked since the last time: only those that are still in the air come into being.
void ParticleRenderer::Advance(double now) {
  Flight& flight = Flying();
  if (!flight.plays || now <= flight.until) return;
  const double end = look_.loops ? now : std::min(now, flight.started + look_.duration);
  const double from = std::max(flight.until, now - look_.life.to);
  if (look_.rate > 0 && end > from) {
    // The fraction is carried over, which keeps births evenly spaced across calls. With a rate of
    // 10, 0.4 owed and 0.2 seconds gone, 2.4 are due: two are born, 0.06 and 0.16 seconds after
    // from, and 0.4 is owed again. What exceeds most is dropped, not owed.
    const double due = flight.owed + (end - from) * look_.rate;
    const int count = static_cast<int>(std::min(due, static_cast<double>(look_.most)));
    for (int i = 0; i < count; ++i) Bear(from + (i + 1 - flight.owed) / look_.rate);
    flight.owed = static_cast<float>(due - std::floor(due));
  }
  for (const Burst& burst : look_.bursts) {
    double at = flight.started + burst.at;
    // On to the first round after from: a burst at 1 with a duration of 5 and from at 12 gets
    // three rounds more, which gives 16.
    if (look_.loops && at <= from) at += (std::floor((from - at) / look_.duration) + 1) * look_.duration;
    // Open at from and closed at end, so that a burst on the border between two calls comes once.
    for (; at > from && at <= end; at += look_.duration) {
      for (int i = 0; i < burst.count; ++i) Bear(at);
      if (!look_.loops) break;
    }
  }
  flight.until = now;
  if (end < now) flight.plays = false;
}

void ParticleRenderer::Bear(double born) {
  Flight& flight = Flying();
  const float now = static_cast<float>(Clock::Time() - flight.zero);
  const auto most = static_cast<size_t>(std::max(look_.most, 1)) * 3;
  // Back to the start at the limit, 3000 corners if most is 1000. If the particle there still
  // lives, the new one is dropped below.
  if (flight.next >= most) flight.next = 0;
  if (flight.next == flight.corners.size()) {
    // One that has gone makes room for it.
    if (!flight.corners.empty() && flight.corners[0].born + flight.corners[0].life < now)
      flight.next = 0;
    else
      flight.corners.resize(flight.next + 3);
  } else if (const Corner& old = flight.corners[flight.next]; old.born + old.life > now) {
    return;  // as many as there may be
  }

  Random& chance = Random::Shared();
  const auto one = [&](Between range) { return chance.Between(range.from, range.to); };
  Corner corner;
  Vector3 way = Up;
  if (look_.radius > 0) {
    const Vector3 out = Quaternion::Around(Up, chance.Between(0, 360)) * Forward;
    // The root spreads them evenly over the disc's area; without it they would crowd towards the
    // middle. With a thickness of 1, half of them begin beyond 0.71 of the radius.
    const float inner = 1 - Clamp01(look_.thickness), away = std::sqrt(chance.Between(inner * inner, 1));
    corner.place = out * (away * look_.radius);
    const float slant = look_.slant * ToRadians * away;
    way = out * std::sin(slant) + Up * std::cos(slant);
  } else {
    // Even chances for the cosine, not for the angle, spread the directions evenly over the cap of
    // a sphere. 180 degrees give -1 and so the whole sphere, 0 gives straight up.
    const float highest = std::cos(std::min(look_.slant, 180.0f) * ToRadians), up = chance.Between(highest, 1);
    way = Quaternion::Around(Up, chance.Between(0, 360)) * Forward * std::sqrt(std::max(1 - up * up, 0.0f)) + Up * up;
    corner.place = {};
  }
  const auto within = [&](float size) { return chance.Between(-size / 2, size / 2); };
  corner.place += Vector3{within(look_.box.x), within(look_.box.y), within(look_.box.z)};
  corner.way = way * one(look_.speed);
  corner.size = one(look_.size);
  if (look_.inWorld) {
    // Fixed in the world at birth, so later moves of the node don't touch it. ComputeBounds needs
    // these places, as the node may be far away by then.
    const Matrix4& world = node().world();
    const float scale = world.Direction(Up).Length();
    corner.place = world.Point(corner.place);
    corner.way = world.Direction(corner.way);
    corner.size *= scale;
    flight.places.Add(corner.place);
  }
  const Color color = look_.hues.empty()
                          ? Lerp(look_.first, look_.other, chance.Unit())
                          : look_.hues[static_cast<size_t>(chance.Below(static_cast<int>(look_.hues.size())))];
  const auto byte = [](float share) { return static_cast<uint8_t>(Clamp01(share) * 255 + 0.5f); };
  corner.color = {byte(color.r), byte(color.g), byte(color.b), byte(color.a)};
  corner.life = one(look_.life);
  corner.born = static_cast<float>(born - flight.zero);
  corner.chance = chance.Unit();
  flight.last = std::max(flight.last, born + corner.life);
  std::fill_n(flight.corners.begin() + static_cast<ptrdiff_t>(flight.next), 3, corner);
  if (flight.changes == 0) flight.changed = flight.next;
  flight.changes += 3;
  flight.next += 3;
}

// ---- drawing

void ParticleRenderer::Upload() {
  Flight& flight = Flying();
  const size_t count = flight.corners.size();
  if (count > flight.sent) {
    // With room for some more, which have gone before they begin.
    const auto most = static_cast<size_t>(std::max(look_.most, 1)) * 3;
    // Half as many again are reserved, so that growth can go through Change instead of a new Fill:
    // 300 corners of a possible 3000 get room for 450.
    flight.sent = std::max(count, std::min(most, count + count / 2));
    std::vector<Corner> all = flight.corners;
    all.resize(flight.sent, Corner{{}, {}, {}, -1, 0.01f, 0, 0});
    std::vector<uint32_t> indices(flight.sent);
    std::iota(indices.begin(), indices.end(), 0u);
    flight.stream.Fill<Corner>(all, indices);
  } else if (flight.changes > 0) {
    const auto send = [&](size_t from, size_t to) {
      flight.stream.Change(from * sizeof(Corner), &flight.corners[from], (to - from) * sizeof(Corner), false);
    };
    if (flight.changes >= count) {
      send(0, count);
    } else if (flight.changed + flight.changes > count) {
      // The changes ran round the end: of 30 corners, 12 from 24 on are 24 to 30 and then 0 to 6,
      // where next stands.
      send(flight.changed, count);
      send(0, flight.next);
    } else {
      send(flight.changed, flight.changed + flight.changes);
    }
  }
  flight.changes = 0;
}

void ParticleRenderer::List(DrawList& list) {
  const Material* material = this->material();
  if (!material || material->Ended() || !*flight_) return;
  const double now = Clock::Time();
  Flight& flight = Flying();
  // Near 2000 a float takes steps of about 0.0001 seconds, and they grow with the number. All
  // births move to the new zero, and sent at 0 makes Upload fill the stream anew.
  if (now - flight.zero > 2000) {  // so that the times stay exact
    const auto later = static_cast<float>(now - flight.zero);
    for (Corner& corner : flight.corners) corner.born -= later;
    flight.zero = now;
    flight.sent = 0;
  }
  Advance(now);
  if (now >= flight.last || flight.corners.empty()) return;
  Upload();
  Color color = material->color();
  if (look_.lit) {
    Vector3 light = Environment::Now().AmbientAt(node().position()).At(Up);
    for (const Light* sun : Light::All()) {
      if (sun->kind == Light::Kind::Sun) light += sun->Linear() * 0.35f;
    }
    const Vector3 shown = Environment::Now().tone.Shown(light);
    const auto share = [](float value) { return std::min(ToDisplay(value), 1.0f); };
    color = {color.r * share(shown.x), color.g * share(shown.y), color.b * share(shown.z), color.a};
  }
  values_.Set("_Color", color);
  values_.Set("_Now", static_cast<float>(now - flight.zero));
  list.AddStream(*this, flight.stream, *material, look_.inWorld ? Matrix4() : node().world(), &values_);
}

// ---- its size

// How far from their beginning they get, in the directions of the node.
Bounds ParticleRenderer::Reach() const {
  // Drag lets the speed fall off exponentially, and this is the way covered until the end: with a
  // drag of 1 and a life of 2, 0.86 metres for each metre a second instead of 2.
  const float drag = look_.drag, life = look_.life.to, way = drag > 0 ? (1 - std::exp(-drag * life)) / drag : life,
              far = std::max(std::abs(look_.speed.from), std::abs(look_.speed.to)) * way;
  const float slant = std::min(std::abs(look_.slant), 180.0f) * ToRadians,
              wide = far * std::sin(std::min(slant, Pi / 2));
  const float up = look_.speed.to >= 0 ? far : 0,
              low = look_.speed.from < 0 ? -far : std::min(far * std::cos(slant), 0.0f);
  const float edge = std::max(look_.size.from, look_.size.to) * std::max({look_.grow, look_.grown, 0.0f}) *
                         std::max(look_.length, 1.0f) / 2 +
                     look_.sway * 2;
  Bounds reach{{-wide, low, -wide}, {wide, up, wide}};
  reach.min -= One * edge;
  reach.max += One * edge;
  return reach;
}

Bounds ParticleRenderer::ComputeBounds() const {
  const Matrix4& world = node().world();
  Bounds box = Reach();
  const Vector3 start = look_.box / 2 + Vector3{look_.radius, 0, look_.radius};
  box.min -= start;
  box.max += start;
  Bounds all = box.Transformed(world);
  if (look_.inWorld && *flight_) {
    Flight& flight = Flying();
    const double now = Clock::Time();
    // Birthplaces are held in two sets, so that one born just before the change still counts. With
    // a life of 5, one born at 4.9 and passed on at 5.1 is kept beyond 10, while it has gone by
    // 9.9.
    if (now - flight.turned > look_.life.to) {
      flight.placesBefore = now - flight.turned > 2 * look_.life.to ? Bounds{} : flight.places;
      flight.places = {};
      flight.turned = now;
    }
    const Bounds reach = Reach().Transformed(world);
    for (const Bounds& places : {flight.places, flight.placesBefore}) {
      if (places.Empty()) continue;
      // The transformed reach contains the node's position, which has to go off again, as places
      // are in the world already.
      all.Add(places.min + reach.min - node().position());
      all.Add(places.max + reach.max - node().position());
    }
  }
  // The way under a steady force: half the square of the time, and less with drag. A life of 2
  // gives 2, or about 1.14 with a drag of 1.
  const float drag = look_.drag, life = look_.life.to,
              fall = drag > 0 ? (life - (1 - std::exp(-drag * life)) / drag) / drag : life * life / 2;
  const Vector3 fallen = look_.force * (fall * world.Direction(Up).Length());
  all.min += Min(fallen, Vector3{});
  all.max += Max(fallen, Vector3{});
  return all;
}
