#pragma once
#include <array>
#include <optional>
#include <span>
#include <vector>

#include "engine/physics/Contacts.h"
#include "engine/shapes/Solid.h"

// Questions to the world. They see everything as it stands now, also what moved in this frame.
namespace Physics {

inline constexpr float Far = std::numeric_limits<float>::max();

// The collider that a query met, and where.
struct Hit : SurfacePoint {
  Collider* collider = nullptr;
  Body* body = nullptr;
};

// Which colliders count.
struct Filter {
  static constexpr uint32_t All = ~0u, Usual = All & ~(1u << 2);  // layer 2 is for what rays pass by
  uint32_t layers = All;
  enum Triggers : uint8_t { Count, Pass } triggers = Count;
};

// Whatever a ray or a sweep starts in, it doesn't meet. Directions needn't have length one.
bool Cast(const Ray& ray, Hit& hit, float length = Far, Filter filter = {});
bool SweepBall(Vector3 center, float radius, Vector3 direction, Hit& hit, float length = Far, Filter filter = {});
bool SweepBox(Vector3 center, Vector3 size, Quaternion turned, Vector3 direction, Hit& hit, float length = Far,
              Filter filter = {});

// One hit of each collider, its nearest, in no order. The first form fills what there is room for and takes no
// memory; beyond that any hits may be missing.
size_t CastAll(const Ray& ray, std::span<Hit> into, float length = Far, Filter filter = {});
std::vector<Hit> CastAll(const Ray& ray, float length = Far, Filter filter = {});
// The nearest hit whose collider counts, among the first 16.
template <class F>
std::optional<Hit> Nearest(const Ray& ray, float length, Filter filter, F counts) {
  std::array<Hit, 16> hits;
  std::optional<Hit> nearest;
  for (const Hit& hit : std::span(hits).first(CastAll(ray, hits, length, filter))) {
    if ((!nearest || hit.distance < nearest->distance) && counts(*hit.collider)) nearest = hit;
  }
  return nearest;
}
size_t SweepBallAll(Vector3 center, float radius, Vector3 direction, std::span<Hit> into, float length = Far,
                    Filter filter = {});

// Colliders that touch a place.
size_t TouchBall(Vector3 center, float radius, std::span<Collider*> into, Filter filter = {});
size_t TouchCapsule(Vector3 from, Vector3 to, float radius, std::span<Collider*> into, Filter filter = {});
size_t TouchBox(Vector3 center, Vector3 size, Quaternion turned, std::span<Collider*> into, Filter filter = {});
bool Touches(Vector3 center, float radius, Filter filter = {});

Vector3 Gravity();
void SetGravity(Vector3 gravity);

// Takes over what has moved. Queries and steps do it by themselves.
void Synchronize();
void Begin();  // at the start of the program: joins the frame

}  // namespace Physics
