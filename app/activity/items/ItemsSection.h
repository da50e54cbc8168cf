#pragma once
#include "app/activity/items/ItemStudio.h"
#include "app/making/documents/LibraryBrowser.h"
#include "app/making/documents/QueltLibrary.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// The kinds of items in the library window. One is made from a thing in the space, and edited in a window of its own.
class ItemsSection final : public ILibrarySection {
 public:
  std::string_view Id() const override { return ItemDef::Kind; }
  std::string_view TitleKey() const override { return "items.library.title"; }
  std::string_view Icon() const override { return "inventory_2"; }
  int Count() const override;
  void Build(Node& page) override;
  void Opened() override { QueltItems::LoadMine(true).Forget(); }

  static void Edit(const std::string& id);  // one's own
  static void Boot();

 private:
  Box& Card(Node& place, const std::string& id) const;
  void AskNew();
  Task<> Create(std::string name, Ref<RuntimeMadeObject> from);
  static Task<bool> Erase(std::string id);
  static Task<> Duplicate(ItemDef def);

  Own<LibraryBrowser> browser_;
  Own<CreatorModal> dialog_;
  Ref<RuntimeMadeObject> model_;
};

}  // namespace Quelt::Creator
