#pragma once
#include "app/interface/notices/LettersInRoom.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/render/Camera.h"
#include "engine/scene/Node.h"

// Lets its node grow, from where that stands, until whoever is near can read the words in it. From afar they stay
// small, and in headsets they have the size of a thing. What fingers press is large enough for them from everywhere.
class GrowsToRead final : public Component {
 public:
  float letters = 0.05f;  // their height at its own size, in metres
  float own = 1;          // its scale at that size
  float most = 3;         // times its own size
  float pressed = 0;      // the height of a button, as that of the letters
  void OnLateFrame() override {
    using Quelt::UI::LettersInRoom;
    const Camera* eye = QueltViewer::Camera();
    const Vector3 place = node().position();
    float growth = eye ? LettersInRoom::GrowthAt(*eye, place, node().rotation() * Up, letters) : 1;
    if (eye && pressed > 0) growth = std::max(growth, LettersInRoom::OfFingersAt(*eye, place) / pressed);
    const float size = own * std::min(growth, std::max(most, 1.0f));
    constexpr float Noticed = 0.02f;  // of it
    if (std::abs(size - node().localScale().y) > Noticed * size) node().SetLocalScale(One * size);
  }
};
