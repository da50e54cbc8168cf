#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/InspectorTab.h"

namespace Quelt::Creator {

struct ObjectRole;

// The tab for the roles of an object, with those that it could get.
class RolesTab final : public InspectorTab {
 public:
  std::string_view Id() const override { return "roles"; }
  std::string_view TitleKey() const override { return "roles.tab"; }
  int Place() const override { return 1000; }  // what the object is comes before what it could be
  bool Applies(const RuntimeMadeObject& object) const override;
  std::string Said(const RuntimeMadeObject& object) const override;
  void Build(Node& page, RuntimeMadeObject& object) override;
  static void Plate(Node& parent, std::string_view icon, float size, float iconSize);  // before a name

 private:
  void AddHeld(Node& list, const ObjectRole& role);
  void AddOpen(Node& list, const ObjectRole& role);
  void AddFilters(Node& page, const std::vector<const ObjectRole*>& open);
  void Filter();

  struct Offer {
    std::string title, words, category;
    Ref<Node> card;
  };
  std::vector<Offer> offers_;
  std::vector<std::pair<std::string, Ref<QueltButton>>> filters_;
  Ref<Node> nothing_;
  Ref<RuntimeMadeObject> object_;
  std::string typed_, category_;  // empty: all
};

}  // namespace Quelt::Creator
