/*
 * Draws the surroundings of a place into a cube for reflections, and finds the probe that fits a
 * place. Render either draws the six sides at once or leaves them to Advance, which does one part
 * of a side for each running probe at a call; Finished tells by the request's number when that is
 * over. While the screen isn't drawn, a cube is merely marked as late, and CatchUp draws it
 * afterwards. Enabled probes stand in one shared list, through which For, Advance and CatchUp go.
 */
#include "engine/render/ReflectionProbe.h"

#include "base/PerRun.h"
#include "engine/device/CubeMemory.h"
#include "engine/render/Blit.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/render/SunMap.h"

namespace {

struct Probes {
  std::vector<ReflectionProbe*> all;
  Event<ReflectionProbe&, bool> changed;
};
PerRun<Probes> probes;

// For each side of the cube: the directions of the picture's right, its upper edge and its middle.
const Vector3 sides[6][3] = {{{0, 0, -1}, {0, -1, 0}, {1, 0, 0}}, {{0, 0, 1}, {0, -1, 0}, {-1, 0, 0}},
                             {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}},   {{1, 0, 0}, {0, 0, -1}, {0, -1, 0}},
                             {{1, 0, 0}, {0, -1, 0}, {0, 0, 1}},  {{-1, 0, 0}, {0, -1, 0}, {0, 0, -1}}};

}  // namespace

std::span<ReflectionProbe* const> ReflectionProbe::All() { return probes->all; }
Event<ReflectionProbe&, bool>& ReflectionProbe::changed() { return probes->changed; }

void ReflectionProbe::OnEnable() {
  probes->all.push_back(this);
  probes->changed(*this, true);
}
void ReflectionProbe::OnDisable() {
  std::erase(probes->all, this);
  probes->changed(*this, false);
}

// Stays along the world's axes: turning or scaling the node doesn't change it.
Bounds ReflectionProbe::WorldBox() const {
  Vector3 middle = node().position() + center;
  return {middle - size * 0.5f, middle + size * 0.5f};
}

Texture* ReflectionProbe::texture() const {
  if (ownTexture && !ownTexture->Ended()) return ownTexture.Get();
  return *finished_ > 0 ? cube_->Get() : nullptr;
}

ReflectionProbe* ReflectionProbe::For(Vector3 place) {
  ReflectionProbe* best = nullptr;
  float smallest = 0;
  for (ReflectionProbe* probe : probes->all) {
    if (!probe->texture() || !probe->WorldBox().Contains(place)) continue;
    float room = probe->size.x * probe->size.y * probe->size.z;
    // Importance goes first, then the smaller box: if equally important, 4 by 4 by 3 metres beat
    // 10 by 10 by 3. Of two that are equal in both, the one enabled first stays.
    if (best && (probe->importance < best->importance || (probe->importance == best->importance && room >= smallest)))
      continue;
    best = probe;
    smallest = room;
  }
  return best;
}

// ---- looking

int ReflectionProbe::Wanted() const { return std::clamp(resolution, 16, 2048); }

void ReflectionProbe::NeedCube() {
  *bringing_ = false;
  if (*cube_ && (*cube_)->width() == Wanted()) return;
  TargetOptions options;
  options.cube = options.mips = true;
  options.format = TextureFormat::Rgba16Float;
  options.depth = layers != 0;  // nothing stands before a sky
  *cube_ = Make<RenderTarget>(Wanted(), Wanted(), options);
  (*cube_)->name = "Reflections";
}

Task<> ReflectionProbe::BringCube() {
  if (*bringing_ || (*cube_ && (*cube_)->width() == Wanted())) co_return;
  *bringing_ = true;
  const Ref<ReflectionProbe> self(this);
  const Own<RenderTarget> cube = co_await ::BringCube(Wanted(), TextureFormat::Rgba16Float);
  // NeedCube takes the flag down if a cube was needed at once in the meantime; then this one is
  // let go. The probe itself may also have ended during the wait.
  if (!self || !std::exchange(*bringing_, false)) co_return;
  *cube_ = cube;
  cube->name = "Reflections";
}

int ReflectionProbe::Render(bool overFrames) {
  // A newer request starts again from the first side, and its end finishes the older ones too, as
  // Finished accepts any higher number: once 4 is done, so is 3.
  int request = ++*requests_;
  if (overFrames && !layers && Frames::DrawsScreen()) {
    BringCube().Forget();
  } else {
    NeedCube();
  }
  *next_ = 0;
  *running_ = true;
  *missed_ = false;
  if (!overFrames) {
    if (Frames::DrawsScreen()) {
      for (int side = 0; side < 6; ++side) DrawSide(side);
    } else {
      *late_ = (*cube_)->drawLater = true;
    }
    *running_ = false;
    *finished_ = request;
  }
  return request;
}

bool ReflectionProbe::Finished(int request) const { return *finished_ >= request; }

void ReflectionProbe::Advance() {
  for (size_t i = 0; i < probes->all.size(); ++i) {
    ReflectionProbe& probe = *probes->all[i];
    if (!*probe.running_ || *probe.bringing_) continue;
    int& next = *probe.next_;
    if (Frames::DrawsScreen()) {
      // The counter runs through the parts of all sides: if Parts were 4, 9 would be the second
      // part of the third side.
      probe.DrawSide(next / Parts, next % Parts, Parts);
      ++next;
    } else {
      *probe.missed_ = true;
      // Goes on by a whole side without drawing, so that the request still ends; all six sides are
      // then left to CatchUp.
      next += Parts;
    }
    if (next < 6 * Parts) continue;
    *probe.running_ = false;
    *probe.late_ = (*probe.cube_)->drawLater = *probe.missed_;
    *probe.finished_ = *probe.requests_;
  }
}

void ReflectionProbe::CatchUp(bool mirrored) {
  for (size_t i = 0; i < probes->all.size(); ++i) {
    ReflectionProbe& probe = *probes->all[i];
    if (!mirrored && probe.layers) continue;
    if (!std::exchange(*probe.late_, false)) continue;
    (*probe.cube_)->drawLater = false;
    for (int side = 0; side < 6; ++side) probe.DrawSide(side);
  }
}

void ReflectionProbe::DrawSide(int side, int part, int parts) {
  const auto& [right, up, ahead] = sides[side];
  Vector3 eye = node().position();
  Matrix4 view;
  view.m = {right.x, up.x, ahead.x, 0, right.y,          up.y,          ahead.y,          0,
            right.z, up.z, ahead.z, 0, -Dot(right, eye), -Dot(up, eye), -Dot(ahead, eye), 1};
  Sight sight;
  sight.Set(view, Sight::Perspective(90, 1, near, far));
  sight.layers = layers;
  DrawList::Purpose purpose;
  purpose.linear = true;
  purpose.reflections = false;
  const bool inStrips = parts > 1 && !layers;  // a sky alone can't be shared out
  if (!inStrips) {
    purpose.part = part;
    purpose.parts = parts;
  }
  RenderTarget& cube = **cube_;
  // The parts gather in this target over several calls, while the cube keeps its former side until
  // the last part is done and copied over.
  if (parts > 1 && !inStrips && (!*side_ || (*side_)->width() != cube.width())) {
    TargetOptions options;
    options.format = TextureFormat::Rgba16Float;
    *side_ = Make<RenderTarget>(cube.width(), cube.width(), options);
    (*side_)->name = "Side of reflections";
  }
  purpose.picture = {static_cast<float>(cube.width()), static_cast<float>(cube.height())};
  if (shadowDistance > 0 && layers) SunMap::Prepare(sight, purpose);
  DrawList& list = DrawList::Take();
  list.Begin(sight, purpose);
  list.Collect();
  list.AddSky(this->sky ? this->sky : Environment::Now().sky);
  list.Pack();
  const bool last = part == parts - 1;
  if (last || inStrips) {
    cube.SetFace(side);
    cube.unfinished = side < 5 || !last;
  }
  {
    TargetScope scope(parts > 1 && !inStrips ? **side_ : cube);
    // Later parts draw on top of the earlier ones, so part 0 has to come first.
    if (part == 0) Device::Clear(Color{0, 0, 0, 1});
    // Multiplying before dividing leaves neither gap nor overlap: 130 rows in 4 parts begin at 0,
    // 32, 65 and 97.
    if (const int from = cube.height() * part / parts, to = cube.height() * (part + 1) / parts; inStrips)
      Device::SetClip(PixelRect{0, from, cube.width(), to - from});
    list.Send();
  }
  list.Give();
  if (parts == 1 || inStrips || !last) return;
  Blit(side_->Get(), cube);
  if (side == 5) *side_ = nullptr;
}
