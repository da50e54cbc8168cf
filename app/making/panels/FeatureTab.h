#pragma once
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/QueltRecords.h"

namespace Quelt::Creator {

// The page of a feature that keeps a block with its element:
//
//   class ZoneTab final : public FeatureTab<Zone> {
//    public:
//     ZoneTab() : FeatureTab("zone", "zones.tab") {}
//     void Show(Node& page, Zone& zone) override;  // its controls call `Edit([](ZoneBlock& block) { ... })`
//   };
template <class Feature>
class FeatureTab : public InspectorTab {
 public:
  FeatureTab(std::string kind, std::string titleKey) : kind_(std::move(kind)), titleKey_(std::move(titleKey)) {}
  std::string_view Id() const override { return kind_; }
  std::string_view TitleKey() const override { return titleKey_; }
  bool Applies(const RuntimeMadeObject& object) const override { return object.node().Get<Feature>(); }
  std::string Said(const RuntimeMadeObject& object) const override {
    std::optional<Json> block = QueltRecords::Read(object, kind_);
    return block ? WriteJson(*block) : std::string();
  }
  void Build(Node& page, RuntimeMadeObject& object) final {
    feature_ = Ref<Feature>(object.node().Get<Feature>());
    if (feature_) Show(page, *feature_);
  }

 protected:
  virtual void Show(Node& page, Feature& feature) = 0;
  Feature* feature() const { return feature_.Get(); }
  // For everybody, only what `change` does to the block. The page shows it already, and stays, unless others have
  // changed something meanwhile. `rebuild`: the page looks different with it.
  template <class F>
  void Edit(F change, bool rebuild = false) {
    if (!feature_) return;
    const bool shown = QueltInspectorTabs::ShowsAll(*this);
    // A block that can't be read here stays as it is, and so does what the page shows.
    if (!QueltRecords::Change(*feature_, change)) return QueltInspectorTabs::Rebuild(Id());
    if (shown) QueltInspectorTabs::KeepPage(*this);
    if (rebuild) QueltInspectorTabs::Rebuild(Id());
  }
  // What a control does that sets one field of the block: `rows.Word(key, words, block.hinge,
  // Sets(&GateBlock::hinge))`.
  template <class T, class Block>
  Action<const T&> Sets(T Block::* field) {
    return {this, [this, field](const T& now) { Edit([&](Block& block) { block.*field = now; }); }};
  }

 private:
  std::string kind_, titleKey_;
  Ref<Feature> feature_;
};

}  // namespace Quelt::Creator
