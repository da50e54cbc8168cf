#pragma once
#include <functional>
#include <vector>

#include "base/Math.h"
#include "base/PerRun.h"

class Node;

namespace Quelt::Creator {

// Finds the way from one place to another: the places to walk through, without the first.
struct IRouter {
  virtual ~IRouter() = default;
  virtual std::vector<Vector3> Route(Vector3 from, Vector3 to) = 0;
};

// Follows the paths of the space, where that is no great detour.
class NetworkRouter final : public IRouter {
 public:
  static constexpr float JoinWithin = 0.5f, ReachStop = 8;  // metres
  std::vector<Vector3> Route(Vector3 from, Vector3 to) override;

 private:
  struct Edge {
    size_t to;
    float length;
  };
  struct Crossing {
    Vector3 place;
    std::vector<Edge> edges;
  };
  void Build();
  size_t At(Vector3 place);
  void Link(size_t a, size_t b, float length);
  size_t Nearest(Vector3 place) const;
  std::vector<size_t> Shortest(size_t from, size_t to) const;
  std::vector<Crossing> crossings_;
  int builtFor_ = -1;
};

class QueltRouter {
 public:
  static inline PerRun<std::shared_ptr<IRouter>> Current{std::shared_ptr<IRouter>(std::make_shared<NetworkRouter>())};
  // Lets a walker find a better way around obstacles. Empty: it knows none.
  using Walking = std::function<std::vector<Vector3>(const Node& walker, Vector3 from, Vector3 to)>;
  static inline PerRun<Walking> Around;
  static std::vector<Vector3> Route(Vector3 from, Vector3 to, const Node* walker = nullptr) {
    std::vector<Vector3> way;
    if (walker && *Around) way = (*Around)(*walker, from, to);
    return way.empty() ? (*Current)->Route(from, to) : way;
  }
};

}  // namespace Quelt::Creator
