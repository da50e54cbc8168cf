#pragma once
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/space/nodes/ElementText.h"
#include "base/PerRun.h"
#include "engine/render/LineRenderer.h"

namespace Quelt::Creator {

// What shows the maker of a space things that have no look of their own: zones, paths, points. Whoever builds markers
// shows them while `Shown` holds. All share one material; each renderer has its own colour.
class CreatorMarkers {
 public:
  static const Own<Material>& Material();
  // One of the shared meshes. It is seen, but nothing bumps into it or is hidden by it.
  static Node& Part(Node& parent, const Own<Mesh>& shape, Vector3 at, Quaternion turn, Vector3 size, Color colour);
  static void Tint(Renderer& renderer, Color colour);
  static void TintAll(Node& root, Color colour);
  static ElementText& Label(Node& parent, std::string_view words, Vector3 at, float size = 1.6f);
  static ElementText& Name(Node& parent, std::string_view words, Vector3 at, float size = 1.6f);  // on paper
  static Node& Ring(Node& parent, float radius, float width, Color colour, int segments = 48);    // flat on the ground
  static LineRenderer& Line(Node& parent, Color colour, float width = 0.08f);  // its points are places in the world

  // Whether what only makers see is drawn. It isn't while somebody edits and one of these lives: then the space looks
  // as it does in play, but goes on waiting.
  static bool Shown() { return EditMode::IsOn() && away_.Get() == 0; }
  class Away {
   public:
    Away() { ++away_.Get(); }
    ~Away() { --away_.Get(); }
    Away(const Away&) = delete;
  };
  static Color Theme(UI::ColorRole role, Color fallback);

 private:
  static inline PerRun<int> away_;
};

}  // namespace Quelt::Creator
