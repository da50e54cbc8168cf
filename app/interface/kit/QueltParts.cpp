/*
 * Answers which renderers, colliders, shapes and screens lie below a node, from lists kept by the
 * root's id, so that repeated questions needn't gather them anew. A list is gathered again once
 * the tree below its root looks changed or one of its parts is gone. The answers are views into
 * these lists: they hold only until the same list is rebuilt or Forget is called, and mustn't be
 * stored.
 */
#include "app/interface/kit/QueltParts.h"

#include <unordered_map>

#include "base/PerRun.h"
#include "engine/interface/graphics/Label.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/render/SkinnedRenderer.h"

namespace Quelt::UI {

namespace {

// Above this many roots, a question about a new one first clears out those that no longer live.
constexpr size_t Many = 1024;

template <class T>
struct Cache {
  struct Kept {
    Ref<Node> root;
    std::vector<T*> parts;
    // The same parts as above in the same order, held by Refs: callers get plain pointers, and
    // these tell when one has died.
    std::vector<Ref<T>> lives;
    int tree = -1;
    size_t children = 0;
    bool Stale() const {
      return tree != root->TreeSize() || children != root->children().size() ||
             !std::ranges::all_of(lives, [](const auto& life) { return bool(life); });
    }
  };
  std::unordered_map<uint32_t, Kept> all;

  template <class F>
  std::span<T* const> Of(const Node* root, F fits) {
    if (!root) return {};
    if (all.size() > Many && !all.contains(root->id())) {
      std::erase_if(all, [](const auto& kept) { return !kept.second.root; });
    }
    Kept& kept = all[root->id()];
    // A new entry has a tree of -1 and must be caught first, as Stale goes through a root that
    // isn't set yet.
    if (kept.tree < 0 || kept.Stale()) {
      kept.root = Ref<Node>(const_cast<Node*>(root));
      kept.tree = root->TreeSize();
      kept.children = root->children().size();
      kept.parts = root->AllBelow<T>();
      // Tested only while gathering. What can change later, such as being enabled, has to be asked
      // by the caller, as DrawnBounds does.
      std::erase_if(kept.parts, [&](T* part) { return !fits(*part); });
      kept.lives.assign(kept.parts.begin(), kept.parts.end());
    }
    return kept.parts;
  }
};
struct Caches {
  // Two caches of one type, because the key is the root alone: in a shared one, the filtered list
  // would be handed out for the full one.
  Cache<Renderer> renderers, shapes;
  Cache<Collider> colliders;
  Cache<TextureImage> screens;
};
PerRun<Caches> caches;

bool DrawsMesh(const Renderer& renderer) {
  return dynamic_cast<const MeshRenderer*>(&renderer) || dynamic_cast<const SkinnedRenderer*>(&renderer);
}

bool ShowsShape(const Renderer& renderer) {
  return DrawsMesh(renderer) || dynamic_cast<const SpriteRenderer*>(&renderer);
}

}  // namespace

std::span<Renderer* const> QueltParts::Renderers(const Node* root) {
  return caches->renderers.Of(root, [](Renderer&) { return true; });
}
std::span<Collider* const> QueltParts::Colliders(const Node* root) {
  return caches->colliders.Of(root, [](Collider&) { return true; });
}
// Renderers on a node with a Label are left out, so lettering doesn't count as a shape.
std::span<Renderer* const> QueltParts::Shapes(const Node* root) {
  return caches->shapes.Of(root, [](Renderer& part) { return DrawsMesh(part) && !part.node().Get<Label>(); });
}
std::span<TextureImage* const> QueltParts::Screens(const Node* root) {
  return caches->screens.Of(root, [](TextureImage&) { return true; });
}

// Goes through all renderers and not through Shapes, so sprites count too. If nothing is drawn the
// answer is false, and bounds is a zero box at the origin instead of an empty one.
bool QueltParts::DrawnBounds(const Node* root, Bounds& bounds) {
  bounds = {};
  for (Renderer* renderer : Renderers(root)) {
    if (renderer->ActiveAndEnabled() && ShowsShape(*renderer)) bounds.Add(renderer->WorldBounds());
  }
  bool any = !bounds.Empty();
  if (!any) bounds = {{}, {}};
  return any;
}

void QueltParts::Forget() { caches = Caches(); }

}  // namespace Quelt::UI
