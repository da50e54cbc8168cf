/*
 * Gives a feature its block and carries changes back to the element's records. Take keeps the tree
 * and parses it, SayBlock passes the news on to OnBlock, and Tell writes a new block through
 * QueltRecords. Once told_ is set, the feature hears of later blocks even while its element is
 * hidden.
 */
#include "app/space/elements/ElementFeature.h"

#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Log.h"
#include "engine/scene/Loop.h"

// A feature of a hidden element is created when that is shown. This stands behind it, and so is created next.
class FeatureWaker final : public Component {
 public:
  Ref<ElementFeatureBase> feature;
  void OnCreate() override {
    if (feature) feature->SayBlock();
    Destroy(*this);
  }
};

RuntimeMadeObject& ElementFeatureBase::element() const { return *node().Get<RuntimeMadeObject>(); }

void ElementFeatureBase::Tell(Json block) { QueltRecords::Write(element(), kind_, std::move(block)); }

void ElementFeatureBase::KeepForThisFrame(std::shared_ptr<const void> block) {
  struct Kept final : Object {
    std::shared_ptr<const void> block;
  };
  // The graveyard takes objects, so the shared block rides in one; references from block() stay
  // good meanwhile.
  Own<Kept> kept = Make<Kept>();
  kept->block = std::move(block);
  Graveyard::Bury(std::move(kept));
}

void ElementFeatureBase::Take(std::shared_ptr<const Json> block) {
  tree_ = std::move(block);
  if (std::string why = Read(*tree_); !why.empty())
    Log::Warning("[" + type().Name() + "] unreadable " + kind_ + " on " + node().name + ": " + why);
}

void ElementFeatureBase::SayBlock() {
  if (told_ || node().shown()) {
    told_ = true;
    OnBlock();
  } else if (!node().Get<FeatureWaker>()) {
    node().Add<FeatureWaker>([this](FeatureWaker& waker) { waker.feature = this; });
  }
}
