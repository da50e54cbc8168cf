#pragma once
#include "app/space/elements/ElementFeature.h"
#include "app/space/elements/ElementName.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"
#include "engine/scene/Listed.h"

// A feature that scripts and other things look up: a door, an item, an area.
//
//   class Door final : public PlacedFeature<Door, DoorBlock> { void OnBlock() override; };
//   if (Door* door = Door::Get("Front door")) door->Open();
//
// Where its block has a `name`, that follows when the thing is renamed. Those that are found while they are hidden too
// have a `Present` of their own.
template <class Self, class Block>
class PlacedFeature : public Listed<Self, ElementFeature<Block>> {
 public:
  static Self* Find(std::string_view id) {
    const auto& all = Self::Present();
    const auto found = std::ranges::find_if(all, [&](const Self* one) { return !id.empty() && one->Id() == id; });
    return found == all.end() ? nullptr : *found;
  }
  // The one with this id, else the first with this name.
  static Self* Get(std::string_view nameOrId) {
    const std::string wanted = Text::Trim(nameOrId);
    if (Self* exact = Find(wanted); exact || wanted.empty()) return exact;
    const auto& all = Self::Present();
    const auto found =
        std::ranges::find_if(all, [&](const Self* one) { return Text::EqualIgnoringCase(one->Name(), wanted); });
    return found == all.end() ? nullptr : *found;
  }

  const std::string& Id() const { return this->element().objectApiID; }
  std::string Name() const {
    const std::string* own = OwnName();
    return own && !own->empty() ? *own : ElementName::Of(this->element());
  }
  bool IsFixed() const override { return !this->IsCarried(); }
  const std::string* OwnName() const override {
    if constexpr (requires(const Block& block) { block.name->empty(); }) {
      return this->block().name ? &*this->block().name : nullptr;
    } else if constexpr (requires(const Block& block) { block.name.empty(); }) {
      return &this->block().name;
    } else {
      return nullptr;
    }
  }
};

// A feature whose element is nothing else: a point, an area, a list of tasks. Its words only mark the place, for
// makers.
template <class Self, class Block>
class PlacedMarker : public PlacedFeature<Self, Block> {
 public:
  bool HidesWords() const final { return true; }
  bool StandsAlone() const final { return true; }
};
