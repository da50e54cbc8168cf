#include "app/people/moving/PeopleBefore.h"

#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltTagFacing.h"
#include "base/PerRun.h"

namespace {
PerRun<std::vector<Ref<Node>>> characters;
}

void PeopleBefore::Add(Node& person) {
  std::erase_if(*characters, [](const Ref<Node>& one) { return !one; });
  characters->emplace_back(person);
}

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
  return feet + Up * std::clamp(eye.y - feet.y, 0.0f, Tall);
}

void PeopleBefore::Hide(const Node& eye, float between) {
  constexpr float Middle = 0.9f, Corner = 1.5f;                                   // a cosine; 1 / cosine
  constexpr float AtSide = 1.7f, Shoulders = 0.3f, Slack = 0.2f, Inside = 0.35f;  // metres
  const auto isBefore = [&](const Node& person, float slack) {
    const Vector3 way = BodyNear(person, eye.position()) - eye.position();
    const float away = way.Length(), deep = Dot(way, eye.forward());
    const float reach = (deep > Middle * away ? between : std::min(between, AtSide)) + slack;
    return away < Inside + slack || (deep > -Shoulders && deep < reach && away < Corner * reach);
  };
  std::erase_if(hidden_, [](const Hidden& one) { return !one.person; });
  for (Node* one : All()) {
    const auto found = std::ranges::find(hidden_, one, [](const Hidden& hidden) { return hidden.person.Get(); });
    const bool hidden = found != hidden_.end();
    if (isBefore(*one, hidden ? Slack : 0) == hidden) continue;
    if (hidden) {
      hidden_.erase(found);
    } else {
      Hidden& made = hidden_.emplace_back(*one);
      for (Renderer* part : one->AllBelow<Renderer>()) made.parts.emplace_back(*part);
    }
  }
  // Their names would seem to be somebody else's.
  for (const Hidden& one : hidden_) QueltTagFacing::Replace(one.person->position());
}
