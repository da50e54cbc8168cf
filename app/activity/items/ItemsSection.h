/*
 * Ties item definitions into the shared section template: its overrides supply the store, the
 * copying, the cards and the sort, with storage and duplication handed on to QueltItems.
 */
#pragma once
#include "app/activity/items/ItemStudio.h"
#include "app/making/documents/StudioSection.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// The kinds of items in the library window. One is made from a thing in the space.
class ItemsSection final : public StudioSection<ItemsSection, ItemDef, ItemStudio> {
 public:
  ItemsSection() : StudioSection("items") {}
  std::string_view Icon() const override { return "inventory_2"; }
  static void Boot();

 private:
  Store& store() const override { return QueltItems::Library(); }
  Task<Made> Copy(ItemDef def) override { return QueltItems::Duplicate(std::move(def)); }
  Box& Card(Node& place, const ItemDef& def) const override;
  // The first tag alone decides: tags {"tool", "red"} give "tool". Without tags the sort is empty,
  // as front() must not be called on an empty list.
  std::string SortOf(const ItemDef& def) const override { return def.tags.empty() ? "" : def.tags.front(); }
  void Complete(LibraryBrowser::Setup& setup) override { setup.cell = {236, 214}; }
  void AskNew() override;
  void AddModels(Node& page);
  Task<> MakeFrom(std::string name, Ref<RuntimeMadeObject> model);

  Ref<RuntimeMadeObject> model_;
};

}  // namespace Quelt::Creator
