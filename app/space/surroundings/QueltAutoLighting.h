#pragma once
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/render/ReflectionProbe.h"

// Lets what is shiny mirror the room around it: a few probes stand where things are, look one after another, and look
// again once the makers have changed something and been quiet for a moment. What moves while people play is no reason.
class QueltAutoLighting final : public Component {
 public:
  static void Invalidate() { ++*forced; }
  static size_t ProbeCount();
  struct Budget {
    size_t probes;
    int pixels;
  };
  static Budget Allowed();  // by device and quality

  void OnFrame() override;

 private:
  struct Box {
    Vector3 eye;
    Bounds room;
    bool open = false;  // below the sky: what one sees there is far away
  };
  void TearDown();
  uint64_t Fingerprint();
  void Layout();
  std::vector<Box> WithinHouse(float floor) const;
  std::optional<Box> PlaceFor(float x, float z, float step, float floor, float top) const;
  bool Served(Vector3 place) const;
  void Look();

  static inline PerRun<int> forced;
  Ref<Node> holder_;
  std::vector<Ref<ReflectionProbe>> probes_;
  uint64_t print_ = 0, moves_ = 0;
  double changedAt_ = 0, nextCheck_ = 0;
  bool due_ = false;
  size_t current_ = SIZE_MAX;  // the one that looks
  int request_ = 0;
};
