#pragma once
#include <optional>
#include <vector>

#include "app/interface/notices/RoomLabel.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/OverWorld.h"

class Camera;
class Label;

// Keeps a small label in the world readable: turned to whoever looks, with letters of one size, lifted where it would
// hide behind a nearer one, and aside where a bar of the screen would cover it. Nothing cuts it: it is gone as a whole
// with the head that it names, from very near, before the face of who speaks, before what one reads, and where there is
// no room for it. From afar, it names whom one points at.
class QueltTagFacing final : public Component {
 public:
  static constexpr float GoneWithin = 0.9f, FadeFrom = 1.8f, FullSizeFrom = 4;  // metres; the last one in headsets
  static constexpr int MostLifts = 3;
  float goneWithin = GoneWithin, fadeFrom = FadeFrom;
  // A step is how far one lift raises it, in the label's units; 0: it is never lifted.
  static QueltTagFacing* On(Node* tag, float step);
  // Called in each frame by who talks with the person here: nobody else's name lies over their face.
  static void KeepClear(Vector3 face);
  // Called in each frame for whom a prompt is about, and for who isn't drawn: meanwhile their name doesn't show.
  static void Replace(Vector3 named);
  // Called in each frame of a talk with the person here: of those around, only who speaks has a name meanwhile.
  static void NameOnly(Vector3 who);
  // Called in each frame by who puts it over somebody: it stands right above their head there, near and far.
  void StandOver(Vector3 head) { head_ = head; }

  bool HiddenForMe() const { return hiddenForMe_; }
  void SetHiddenForMe(bool hidden) { hiddenForMe_ = hidden; }

  void OnEnable() override;
  void OnDisable() override;

 private:
  struct Driver;
  bool Face(const Camera& eye);  // whether it is seen
  void GoToHead(const Camera& eye);
  std::optional<Rect> Head(const Camera& eye) const;  // of whom it names, as a share of the picture
  float Growth(const Camera& eye) const;              // of its own size
  bool IsPointedAt(const Camera& eye) const;
  bool IsSilent() const;                              // it isn't shown at all, and no other one has to keep clear of it
  bool IsReplaced() const;                            // a prompt says who that is
  float Rise() const;                                 // one lift, in its units
  std::optional<Rect> Band(const Camera& eye) const;  // that it takes on the screen without its lift
  const Box& Plate() const;                           // what is drawn of it
  void Lift(float delta);
  void FindRoom(const Camera& eye, float delta);
  bool LookForWalls(const Node& eye);  // if it is time to
  void GiveWay(const Camera& eye, float delta);
  bool LiesOverFace(const Camera& eye, const Rect& name) const;
  bool LiesBehindPrompt(const Rect& name) const;

  Ref<Canvas> canvas_;
  Ref<Box> root_;
  Ref<Label> words_;
  Ref<Group> fade_;
  Vector3 fullSize_ = One;
  Vector3 home_;  // where it was put
  std::optional<Vector3> head_;
  float height_ = 1, step_ = 0, shift_ = 0, wanted_ = 0, distance_ = 0;
  Ref<OverWorld> over_;
  Vector2 aside_, wantedAside_;  // in its units
  double nextLook_ = 0, nextSight_ = 0;
  float clear_ = 0;  // 0: gone, as it would lie behind a bar or over a face
  float free_ = 1;   // seconds for which it has hidden nothing; a new one comes at once
  bool hasRoom_ = true;
  bool hiddenForMe_ = false;
  bool crowded_ = false;  // there is no room for it beside nearer ones
  bool far_ = false;
  int hidden_ = 3;  // so many looks have met a wall before whom it belongs to
  Rect screen_, saying_;
  Quelt::UI::RoomLabel place_{Quelt::UI::RoomLabel::Rank::Name};
};
