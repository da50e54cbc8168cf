#pragma once
#include "app/space/elements/PlacedFeature.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/nodes/ElementText.h"
#include "engine/render/Renderer.h"

namespace Quelt::Creator {

struct PointBlock {
  std::string name, group;
  bool spawn = false, teleport = false, shown = false;  // people arrive here, can choose to go here, see it in play
  std::vector<std::string> roles, teams;                // who arrives here; none: anybody
  std::optional<std::string> pose;                      // what characters do while they stand here
  FIELDS(name, group, spawn, teleport, shown, roles, teams, UnlessNull(pose))
};

// A named place in the space, and the way one looks there. Its makers see a marker, in play it is seen only if it says
// so.
class QueltPoint final : public PlacedMarker<QueltPoint, PointBlock> {
 public:
  static constexpr const char* Kind = "point";
  static std::vector<QueltPoint*> Present() { return QueltRecords::All<QueltPoint>(Kind); }
  static Json FromOlder(const Json& properties);

  Vector3 Position() const { return node().position(); }
  float Yaw() const { return node().rotation().ToEuler().y; }
  Quaternion Facing() const { return Quaternion::Around(Up, Yaw()); }
  void Save(const PointBlock& changed);

  static inline PerRun<Event<QueltPoint&>> Moved;  // somebody edits the space and has moved or turned it

  void OnBlock() override;
  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  void Show(bool editing);
  void BuildMarker();
  void ShowMarker();
  void BuildMark();
  void Place(Node& marker) const;
  Color MarkerColour() const;
  void NoteMove();
  Ref<Node> marker_, ground_, body_, mark_;  // the marker has a part on the floor, and a body while it is selected
  Ref<ElementText> label_, markLabel_;
  std::vector<std::pair<Ref<Renderer>, float>> parts_;  // of the marker, and how solid each is
  std::optional<bool> editing_;
  Color colour_{-1, 0, 0, 0};
  std::optional<std::pair<Vector3, float>> last_;
};

// Those of this space.
class QueltPoints {
 public:
  static std::vector<QueltPoint*> All() { return QueltPoint::Present(); }
  static QueltPoint* Get(std::string_view nameOrId) { return QueltPoint::Get(nameOrId); }
  static std::vector<QueltPoint*> InGroup(std::string_view group);
  static std::vector<QueltPoint*> TeleportList();  // by group, then by name
  static std::vector<std::string> Groups();        // of points and of paths
};

}  // namespace Quelt::Creator
