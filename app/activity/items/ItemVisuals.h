#pragma once
#include "app/activity/items/ItemDef.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/interface/graphics/Sprite.h"
#include "engine/scene/Node.h"

namespace Quelt::Creator {

class QueltItem;

// How items look wherever they are: as the thing in the scene that is of their kind, or, where there is none, as a card
// with their picture.
class ItemVisuals {
 public:
  // No larger than `most` metres, standing on its origin. It becomes the copy of a thing by itself, once that is here.
  static Node& Make(std::string_view type, float most, Node* parent = nullptr, bool pointedAt = false);
  static float HalfWidth(std::string_view type, float most);  // along the ground, of such a look
  static float Height(std::string_view type, float most);
  static QueltItem* SourceOf(std::string_view type);  // none: the card is shown
  static bool IsCard(const Node& look);
  // The bounds of everything drawn below `object`, in the world. A point if nothing is drawn.
  static Bounds BoundsOf(const Node& object, const Node* except = nullptr);

  // ---- pictures of a kind, for boxes: the one it has, or one taken of its look
  static Task<Own<Sprite>> Picture(std::shared_ptr<const ItemDef> def);
  static std::string Shoot(const Node& object, int size);  // a square PNG; empty where nothing is drawn of it

  static inline PerRun<Event<const std::string&>> Changed;  // things of this kind look different now
  static void LookAgain(const std::string& type);
};

}  // namespace Quelt::Creator
