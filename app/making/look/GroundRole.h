#pragma once
#include "app/making/inspector/PropertyTab.h"

namespace Quelt::Creator {

// Clads a thing in a ground: stone, grass, water that flows, or a picture of one's own.
class GroundRole final : public PropertyTab {
 public:
  static constexpr const char* TabId = "groundrole";
  static void Register();
  std::string_view Id() const override { return TabId; }
  std::string_view TitleKey() const override { return "look.role"; }
  bool Applies(const RuntimeMadeObject& object) const override { return HasIt(object); }

 private:
  static bool CanBeGround(const RuntimeMadeObject& object);
  static bool HasIt(const RuntimeMadeObject& object);
  static void Make(RuntimeMadeObject& object, Action<bool> done);
  static void Remove(RuntimeMadeObject& object);
  void AddRows() override;
  void AddPicture();
  void AddWater();
  void Wear(const std::string& ground);
};

}  // namespace Quelt::Creator
