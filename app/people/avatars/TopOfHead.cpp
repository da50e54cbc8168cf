/*
 * Works out how high a head reaches as it is drawn, so that labels can end above it. Of finds the
 * head, keeps a TopOfHead on it and lets it gather the skin parts that hang there. Highest
 * measures these and what is worn at each call, and Steady takes out the swaying. Over then lifts
 * the point by a share of the picture.
 */
#include "app/people/avatars/TopOfHead.h"

#include "app/people/avatars/QueltHumanoid.h"
#include "engine/animation/Animator.h"
#include "engine/render/Camera.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Clock.h"

namespace {

// Heads and hats are round: when they lean, the corners of their bounds are only air.
float TopOf(const Bounds& bounds, const Matrix4& place) {
  const Vector3 half = bounds.size() / 2;
  const Vector3 rise{place.Direction(Right * half.x).y, place.Direction(Up * half.y).y,
                     place.Direction(Forward * half.z).y};
  // The rise of a leaning ellipsoid, not of a box: with halves of 0.1 and 0.2 leaning by 45
  // degrees it is 0.16, where a corner would reach 0.21.
  return place.Point(bounds.center()).y + rise.Length();
}

}  // namespace

std::optional<Vector3> TopOfHead::Of(const Node& body) { return Of(body.Below<Animator>()); }

std::optional<Vector3> TopOfHead::Of(const Animator* body) {
  Node* head = QueltHumanoid::Head(body);
  if (!head) return std::nullopt;
  TopOfHead& top = head->Need<TopOfHead>();
  const auto isGone = [](const Part& part) { return !part.skin; };
  if (!*top.parts_ || std::ranges::any_of(**top.parts_, isGone)) top.FindParts(*body);
  const Vector3 skull = QueltHumanoid::HeadTop(body)->position();
  return Vector3{skull.x, top.Steady(std::max(skull.y, top.Highest())), skull.z};
}

void TopOfHead::FindParts(const Animator& body) {
  std::vector<Part>& parts = parts_->emplace();
  for (SkinnedRenderer* skin : body.node().AllBelow<SkinnedRenderer>()) {
    for (size_t i = 0; i < skin->bones.size(); ++i) {
      if (skin->bones[i] && skin->bones[i]->IsBelow(node())) parts.push_back({Ref<SkinnedRenderer>(skin), i});
    }
  }
}

float TopOfHead::Highest() const {
  // Stays this low if nothing can be measured, so that Of takes the skull instead.
  float top = std::numeric_limits<float>::lowest();
  for (const Part& part : **parts_) {
    const Mesh* mesh = part.skin->mesh().Get();
    const Node* bone = part.skin->bones[part.bone].Get();
    if (!mesh || !bone || part.bone >= mesh->binds.size() || mesh->boneBounds()[part.bone].Empty()) continue;
    top = std::max(top, TopOf(mesh->boneBounds()[part.bone], bone->world() * mesh->binds[part.bone]));
  }
  for (const Node* worn : node().children()) {
    const auto* piece = worn->active() ? worn->Get<Renderer>() : nullptr;
    if (piece && piece->mesh()) top = std::max(top, TopOf(piece->mesh()->bounds, worn->world()));
  }
  return top;
}

// A head goes up and down with each step. What floats above it doesn't.
float TopOfHead::Steady(float top) {
  constexpr float Sways = 0.05f, Sinks = 0.04f;  // metres; metres a second
  // Sinks once a frame, however often it is asked for. With 1.80 kept, a top of 1.77 leaves it to
  // sink slowly, but 1.70 pulls it to 1.75 at once.
  if (std::exchange(frame_, Clock::Frame()) != Clock::Frame() && *steady_) **steady_ -= Sinks * Clock::Delta();
  *steady_ = std::clamp(steady_->value_or(top), top, top + Sways);
  return **steady_;
}

Vector3 TopOfHead::Over(const Camera& eye, Vector3 top) {
  constexpr float Gap = 10.0f / 900;  // of the picture's height
  const Vector3 seen = eye.ToScreen(top);
  return seen.z > 0 ? eye.ToWorld(seen + Up * (Gap * eye.Area().height)) : top;
}
