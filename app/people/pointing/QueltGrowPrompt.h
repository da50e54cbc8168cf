#pragma once
#include "app/people/pointing/QueltInteractable.h"

class Camera;

// The prompt beside a picture, a film or a screen that can be opened large. It shows to who is near and looks there,
// and stands where it covers least. A headset has none.
class QueltGrowPrompt final : public Component {
 public:
  static constexpr float UnlimitedReach = 6, AimAngle = 30;  // metres, degrees

  // How a thing offers to be seen large. Its owner may say it anew at any time; the prompt goes once it isn't `on`.
  struct Offer {
    bool on = true;
    float reach = 0;        // metres; 0: unlimited
    Action<Bounds&> area;   // in the world; a metre around the owner if none is set
    Action<bool&> canGrow;  // whether it may be opened now
    Action<> grow;
    bool above = false;  // near the owner's top, instead of near its foot
  };
  static void Keep(Node& owner, const Offer& offer);
  // Things that nobody may open yet, asked by one of their parts: neither a prompt nor a click opens them. Scripts may.
  static inline PerRun<AnyOf<const Node&>> closed;

  bool Open();  // false: it may not be opened now

  // On which side of a thing a label stands better: 1 right, -1 left. Where it makes no difference, the one before.
  static float LabelSide(Vector3 right, Vector3 left, float width, float before);
  static float Crowding(const Camera& camera, Vector3 label, float width);

  void OnStart() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  Bounds Area() const;
  float Reach() const { return offer_.reach > 0 ? offer_.reach : UnlimitedReach; }
  void Available(bool& may);
  void IsBefore(bool& near);
  void Place();

  Offer offer_;
  Ref<QueltInteractable> use_;
  Ref<Node> anchor_;
  float side_ = 1;
  double nextPlace_ = 0;
};
