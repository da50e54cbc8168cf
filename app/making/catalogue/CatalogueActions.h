#pragma once
#include "app/interface/widgets/QueltContextMenu.h"
#include "app/making/catalogue/QueltObjectLibrary.h"
#include "engine/interface/graphics/Sprite.h"

struct ToolBoxBTN;
class RuntimeMadeObject;

namespace Quelt::UI {

// What people can do with a thing of the catalogue: look at it, fetch it, keep it in the toolbox, place it.
class CatalogueActions {
 public:
  using Library = Quelt::Library::QueltObjectLibrary;
  using Item = Own<Library::Item>;
  enum class Way : int32_t { Usual, Sky };

  static bool OnShelf(const std::string& link);
  static bool Loading(const std::string& link);

  static void Press(const Item& item, Own<Sprite> picture);  // looks at it; a model is fetched first
  static void Look(const Item& item, Own<Sprite> picture);
  static std::vector<QueltContextMenu::Item> Menu(const Item& item, Own<Sprite> picture);
  static void Download(const Item& item, Action<> then = {});
  static void Keep(const Item& item);  // in the toolbox; a model is fetched first
  static void Remove(const Item& item);
  static Task<> EndSharing(Item item);                            // for everybody; scenes that show it keep it
  static Task<Ref<RuntimeMadeObject>> Place(Item item, Way way);  // for everybody in the room

 private:
  static std::optional<ToolBoxBTN> Shelve(const Item& item, bool say);
};

}  // namespace Quelt::UI
