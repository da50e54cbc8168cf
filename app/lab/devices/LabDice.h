#pragma once
#include "app/activity/counters/CounterVariable.h"
#include "app/activity/counters/DiceRoller.h"
#include "app/lab/core/LabObject.h"

class ElementText;

namespace Quelt::Interactables {

struct LabDeed;

// One to three dice with 4 to 20 sides. A shared roll is decided once; everybody sees the same tumble, at the same
// moment, and the same numbers. A personal one is seen and counts on the device of who rolls.
class LabDice final : public Component, public Creator::Rollable, public ILabPart, public ILabReadout {
 public:
  static constexpr double Tumble = 1.3;  // seconds
  struct Landing {
    LabDice& dice;
    int32_t total;
    bool mine;  // whoever plays here has rolled them
  };
  static inline PerRun<Event<const Landing&>> Landed;  // on every device that saw them tumble

  int Sides() const;
  int Count() const;
  bool Personal() const;
  int32_t Total() const;  // what lies on top, added up
  void Roll() override;   // as a script
  void RollByHand();      // for who stands before it
  LabObject* lab() const { return lab_.Get(); }

  static void Start();
  void OnCreate() override;
  void OnFrame() override;
  void OnLab(LabObject& lab, const LabChange& change) override;
  void Readouts(std::vector<Reading>& into) override;

 private:
  struct Thrown {
    std::vector<int> faces{1};
    int32_t seed = 0;
    double at = -100;  // on the lab's clock
    bool mine = false;
    bool SameAs(const Thrown& other) const { return seed == other.seed && std::abs(at - other.at) < 1e-6; }
  };
  static Json Decide(LabDeed& deed);
  Json Throw(int32_t actor) const;
  static Thrown Read(const Json& roll);
  bool Fits(const Thrown& thrown) const;
  void Begin(Thrown thrown);
  void Land();
  void Build();
  void Pose(float share);
  void Show();
  void ShowSum();  // above several dice
  std::string Words(const char* between) const;

  Ref<LabObject> lab_;
  Ref<Creator::CounterVariable> counter_;
  Ref<Node> model_;  // of a die with six sides: the first of them
  Vector3 modelAt_;
  float size_ = 0.1f;            // metres
  std::vector<Ref<Node>> dice_;  // as they were built
  Ref<ElementText> sum_;
  int builtSides_ = 0;
  Live<Thrown> thrown_;
  Live<bool> tumbles_;
};

}  // namespace Quelt::Interactables
