#pragma once
#include "app/lab/glass/LabVessel.h"
#include "app/lab/glass/LiquidCut.h"

// The liquid of a vessel: how much of it there is, what it is called, and its colour. Its surface swings when the
// vessel moves. Amounts are microlitres.
class SDK_Chimie_Wobble final : public Component {
 public:
  static constexpr const char* Nothing = " ";  // what an empty vessel holds

  float Capacity = 1500;
  Quelt::Interactables::LabVessel shape;

  bool Hasliquide() const { return amount_ > 0; }
  float Getliquide() const { return amount_; }
  bool AddLiquide(float ulLiquide);     // false, and nothing happens, when it doesn't fit
  bool RemoveLiquide(float ulLiquide);  // as much as there is; false: there was nothing

  const std::string& Get_name() const { return name_; }
  void Set_name(std::string name) { name_ = std::move(name); }
  void SetColor(const Color& color);
  const Color& color() const { return color_; }

  // Remembers the present liquid, so that it can be restored.
  void saveLiquide() { saved_ = {amount_, name_, color_}; }
  void ResetLiquide();

  void OnCreate() override;
  void OnLateFrame() override;
  void OnMoved() override { Wake(); }

 private:
  struct Saved {
    float amount = 0;
    std::string name = Nothing;
    Color color;
  };
  float amount_ = 0;
  std::string name_ = Nothing;
  Color color_{1, 1, 1, 1};
  Saved saved_;
  Live<Quelt::Interactables::LiquidSwing> swing_;
};
