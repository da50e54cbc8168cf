/*
 * Answers two questions that are asked through events: which parts of the picture matter now, and
 * which places in the room should stay in sight. TellMeant fills in areas in pixels, sorted into
 * heads, faces, bystanders, usable things and things that are meant. TellGoals gives points in the
 * room with half their width and height as vectors. Both leave the answer untouched in headsets or
 * without a camera, and both start from the people who speak and the things that are wanted.
 */
#include "app/people/pointing/MeantInView.h"

#include "app/interface/notices/MeantInRoom.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/people/moving/InTheWay.h"
#include "app/people/pointing/HeadsInView.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/Readable.h"
#include "base/Rects.h"

using Quelt::UI::MeantInRoom;

namespace {

constexpr float Farthest = 10;  // metres: beyond that, one sees little of it anyway

void AddHeads(const Camera& eye, const std::vector<Vector3>& heads, std::vector<Rect>& faces) {
  const Rect picture = eye.Area();
  for (const Vector3& head : heads) {
    const std::optional<Rect> share = HeadsInView::AreaOf(head, eye, Farthest);
    const Rect face = share ? FromShare(*share, picture) : Rect();
    // The line of sight is looked up last, just for heads that are near enough and have their
    // middle in the picture.
    if (share && picture.Contains(face.center()) && HeadsInView::SeesFace(eye, head)) faces.push_back(face);
  }
}

void AddFaces(const Camera& eye, std::vector<Rect>& faces) {
  static std::vector<Vector3> speakers;  // its room serves the next look
  // The list lives on between calls, and the listeners append to it.
  speakers.clear();
  (*MeantInRoom::Speakers)(speakers);
  AddHeads(eye, speakers, faces);
  // Who stands beside them takes part in the talk.
  if (!Quelt::UI::ScreenPlaces::Talking()) return;
  const Rect picture = eye.Area();
  // These are already limited to people nearby. A speaker can be among them, so the same face may
  // be listed twice.
  for (const Rect& share : HeadsInView::OfOthers(eye)) {
    if (const Rect face = FromShare(share, picture); picture.Contains(face.center())) faces.push_back(face);
  }
}

void AddBystanders(const Camera& eye, std::vector<Rect>& faces) {
  static std::vector<Vector3> heads;  // its room serves the next look
  heads.clear();
  HeadsInView::AddCharacters(heads);
  AddHeads(eye, heads, faces);
}

void AddThing(const Camera& eye, const Node& thing, const Bounds& area, std::vector<Rect>& things) {
  const Vector3 from = eye.node().position(), middle = (area.min + area.max) * 0.5f;
  // The thing itself is passed along so that it doesn't block the view of its own middle.
  if (area.Empty() || Distance(from, middle) > Farthest || !QueltSight::Line(from, middle, &thing)) return;
  const Rect seen = QueltSight::OnScreen(eye, area);
  // An area without width or height covers nothing that could be kept free.
  if (seen.width > 0 && seen.height > 0) things.push_back(seen);
}

// The upper part of one's own back is one's head.
void AddAllHeads(const Camera& eye, MeantInRoom& meant) {
  constexpr float Head = 0.5f;
  const Rect picture = eye.Area();
  for (const Rect& share : HeadsInView::OfOthers(eye)) meant.heads.push_back(FromShare(share, picture));
  if (const std::optional<Rect> back = HeadsInView::OwnBack(eye)) {
    const Rect own = FromShare(*back, picture);
    // The height counts upwards: for a back from 0 to 400, the head is the part from 200 to 400.
    meant.ownHead = {own.x, own.top() - Head * own.height, own.width, Head * own.height};
    meant.heads.push_back(meant.ownHead);
  }
}

void AddUsable(const Camera& eye, std::vector<Rect>& things) {
  constexpr float Near = 6;  // metres: one sees what it is, and may go there
  for (const QueltInteractable* one : InteractableFocus::Now->awake) {
    // Seats and people are left out here; people come in through their faces.
    if (one->about != QueltInteractable::About::Thing ||
        Distance(eye.node().position(), one->Target().position()) > Near)
      continue;
    if (one->Allowed() && Presence::Of(one->Target()) == Presence::Here)
      AddThing(eye, one->Target(), one->Area(), things);
  }
}

// Who stands in the middle of the picture is what one looks at. No card lies on that face, however new its words are.
void AddLookedAt(const Camera& eye, MeantInRoom& meant) {
  const Rect picture = eye.Area();
  for (const Rect& face : meant.bystanders) {
    const float aside = std::abs(face.center().x - picture.center().x);
    // That is the middle third: in a picture 1200 wide, faces with their middle between 400 and
    // 800.
    if (aside < picture.width / 6) meant.things.push_back(face);
  }
}

void TellMeant(MeantInRoom& meant) {
  const Camera* eye = QueltViewer::Camera();
  if (!eye || DeviceManager::IsHeadset()) return;
  AddAllHeads(*eye, meant);
  AddFaces(*eye, meant.faces);
  if (Quelt::UI::QueltPhoneSize::IsPhone()) AddUsable(*eye, meant.usable);
  // Has to come before AddLookedAt, which picks from this list.
  AddBystanders(*eye, meant.bystanders);
  // While a task is new, neither the thing in focus nor the wanted ones are added, just the
  // bystander one looks at.
  if ((*MeantInRoom::IsTaskNew)()) return AddLookedAt(*eye, meant);
  // A seat is offered to whoever passes by.
  const QueltInteractable* used = QueltInteractable::Focused();
  if (used && used->about != QueltInteractable::About::Seat) {
    AddThing(*eye, used->Target(), used->Area(), meant.things);
  }
  for (const Ref<Node>& thing : *QueltInteractable::Wanted) {
    if (thing && thing->shown()) AddThing(*eye, *thing, QueltSight::DrawnArea(thing.Get()), meant.things);
  }
}

// Whoever walks or looks around passes many signs and reads none. What isn't in the picture can't be hidden.
void TellGoals(std::vector<InTheWay::Goal>& goals) {
  constexpr double Still = 0.4;  // seconds
  constexpr float Head = 0.2f;   // metres
  const Camera* eye = QueltViewer::Camera();
  if (!eye || DeviceManager::IsHeadset()) return;
  const Rect picture = eye->Area();
  const Vector3 from = eye->node().position(), right = eye->node().rotation() * Right;
  const auto add = [&](Vector3 middle, Vector3 wide, Vector3 high, const Node* own) {
    const Vector3 seen = eye->ToScreen(middle);
    // The line stops short of the middle by half the width, so that the front of the thing doesn't
    // block it. For a head that is 0.2 metres, and there is no node to leave out.
    if (seen.z > 0 && seen.z < Farthest && picture.Contains(Vector2{seen.x, seen.y}) &&
        QueltSight::LineThroughGlass(from, middle + (from - middle).Unit() * wide.Length(), own))
      goals.push_back({middle, wide, high});
  };
  static std::vector<Vector3> speakers;  // its room serves the next look
  speakers.clear();
  (*MeantInRoom::Speakers)(speakers);
  for (const Vector3& head : speakers) add(head, right * Head, Up * Head, nullptr);
  for (const Ref<Node>& thing : *QueltInteractable::Wanted) {
    if (!thing || !thing->shown()) continue;
    const Bounds area = QueltSight::DrawnArea(thing.Get());
    const Vector3 half = area.size() * 0.5f;
    // The box lies along the axes of the room but is seen from anywhere, so the wider of its two
    // sides counts. With halves of 0.3, 1 and 0.6 it is taken as 0.6 to each side and 1 up.
    add(area.center(), right * std::max(half.x, half.z), Up * half.y, thing.Get());
  }
  // Speakers and wanted things are goals even while one moves; words become goals after standing
  // still for this long.
  if (Quelt::UI::WordsInRoom::StandsFor() < Still) return;
  for (const Readable::Words& read : Readable::ReadNow(*eye)) {
    const auto& [lowerLeft, upperLeft, upperRight, lowerRight] = read.corners;
    // The middle lies halfway along the diagonal, which also holds for a tilted sign. The other
    // two are halves, cut down to the share that words fill: on a sign 2 metres wide with half of
    // it filled, right is 0.5 metres long.
    goals.push_back({.middle = (lowerLeft + upperRight) * 0.5f,
                     .right = (lowerRight - lowerLeft) * (read.filled.x / 2),
                     .up = (upperLeft - lowerLeft) * (read.filled.y / 2),
                     .isRead = true});
  }
}

}  // namespace

// Until this has run, neither question gets an answer from here.
void MeantInView::Boot() {
  MeantInRoom::Asked->Listen(Action<MeantInRoom&>(&TellMeant));
  InTheWay::GoalsAsked->Listen(Action<std::vector<InTheWay::Goal>&>(&TellGoals));
}
