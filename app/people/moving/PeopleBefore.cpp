/*
 * Keeps people out of a view when they stand close before it, or when an open window covers their
 * head. Both checks go through All() and judge each person anew, then Set() notes a change in
 * `hidden_`. Such a note holds one Renderer::Hide for each renderer of the person, and dropping
 * the note is how they are shown again. The characters that were added are shared by all views,
 * while `hidden_` belongs to one.
 */
#include "app/people/moving/PeopleBefore.h"

#include "app/interface/notices/BehindWindows.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltTagFacing.h"
#include "base/AlongGround.h"
#include "base/PerRun.h"
#include "engine/animation/Animator.h"
#include "engine/render/Camera.h"

namespace {
PerRun<std::vector<Ref<Node>>> characters;
}

void PeopleBefore::Add(Node& person) {
  std::erase_if(*characters, [](const Ref<Node>& one) { return !one; });
  characters->emplace_back(person);
}

// The same list is refilled by each call, so be done with it before All() is called again. Other
// players are in it whether shown or not, characters only while shown.
const std::vector<Node*>& PeopleBefore::All() {
  static std::vector<Node*> others;  // its room serves the next frame
  others.clear();
  for (const Ref<PlayerNetworkSetup>& one : PlayerNetworkSetup::Live.Get()) {
    if (one && !one->mine) others.push_back(&one->node());
  }
  for (const Ref<Node>& one : *characters) {
    if (one && one->shown()) others.push_back(one.Get());
  }
  return others;
}

Vector3 PeopleBefore::BodyNear(const Node& person, Vector3 eye) {
  constexpr float Tall = 1.6f;
  const Vector3 feet = person.position();
  // An eye 2.5 m above the feet gets the point at 1.6 m, one at 1.2 m gets a point level with
  // itself, and one below the feet gets the feet.
  return feet + Up * std::clamp(eye.y - feet.y, 0.0f, Tall);
}

void PeopleBefore::Hide(const Node& eye, float between) {
  constexpr float Middle = 0.9f, Corner = 1.5f;                                   // a cosine; 1 / cosine
  constexpr float AtSide = 1.9f, Shoulders = 0.3f, Slack = 0.2f, Inside = 0.35f;  // metres
  const auto isBefore = [&](const Node& person, float slack) {
    const Vector3 way = BodyNear(person, eye.position()) - eye.position();
    const float away = way.Length(), deep = Dot(way, eye.forward());
    // Heads are below the eye: that doesn't put them at its side.
    const bool isAhead = Dot(HeadingOf(way), HeadingOf(eye.forward())) > Middle;
    // With `between` 4 and no slack, somebody ahead is hidden up to 4 m deep and 6 m away,
    // somebody aside up to 1.9 m and 2.85 m.
    const float reach = (isAhead ? between : std::min(between, AtSide)) + slack;
    return away < Inside + slack || (deep > -Shoulders && deep < reach && away < Corner * reach);
  };
  // Who is hidden already must get 0.2 m farther before they return, so nobody flickers at the
  // edge.
  for (Node* one : All()) Set(*one, isBefore(*one, Hides(*one) ? Slack : 0));
  // Their names would seem to be somebody else's.
  for (const Hidden& one : hidden_) {
    if (one.person) QueltTagFacing::Replace(one.person->position());
  }
}

void PeopleBefore::HideBehindWindow(const Camera& view) {
  constexpr float Standing = 1.5f, Cheek = 0.1f;  // metres; the second: from the middle of a face
  if (!Quelt::UI::BehindWindows::IsOpen()) return Show();
  const auto isCovered = [&](Vector3 place) {
    const Vector3 seen = view.ToScreen(place);
    // A point behind the camera can fall on the screen as well, hence the test of z.
    return seen.z > 0 && Quelt::UI::BehindWindows::Hide({seen.x, seen.y});
  };
  const Vector3 aside = view.node().rotation() * Right * Cheek;
  for (Node* one : All()) {
    const Node* top = QueltHumanoid::HeadTop(one->Below<Animator>());
    const Vector3 head = top ? top->position() : one->position() + Up * Standing;
    Set(*one, isCovered(head - aside) || isCovered(head + aside));
  }
}

bool PeopleBefore::Hides(const Node& person) const {
  return std::ranges::any_of(hidden_, [&](const Hidden& one) { return one.person == &person; });
}

void PeopleBefore::Set(Node& person, bool hidden) {
  // Renderers are gathered only when hiding begins; a person who stays hidden keeps the same note.
  if (Hides(person) == hidden) return;
  std::erase_if(hidden_, [&](const Hidden& one) { return !one.person || one.person == &person; });
  if (!hidden) return;
  Hidden& made = hidden_.emplace_back(person);
  for (Renderer* part : person.AllBelow<Renderer>()) made.parts.emplace_back(*part);
}
