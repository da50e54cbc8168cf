#pragma once
#include "app/interface/notices/LettersInRoom.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/render/Camera.h"
#include "engine/scene/Node.h"

// Lets its node grow, from where that stands, until whoever is near can read the words in it. From afar they stay
// small, and in headsets they have the size of a thing.
class GrowsToRead final : public Component {
 public:
  float letters = 0.05f;  // their height at its own size, in metres
  float own = 1;          // its scale at that size
  float most = 3;         // times its own size
  void OnLateFrame() override {
    const Camera* eye = QueltViewer::Camera();
    const float growth =
                    eye ? Quelt::UI::LettersInRoom::GrowthAt(*eye, node().position(), node().rotation() * Up, letters)
                        : 1,
                size = own * std::min(growth, std::max(most, 1.0f));
    constexpr float Noticed = 0.02f;  // of it
    if (std::abs(size - node().localScale().y) > Noticed * size) node().SetLocalScale(One * size);
  }
};
