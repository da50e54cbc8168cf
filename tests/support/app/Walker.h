#pragma once
#include "app/people/arriving/PlayerTemplate.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "tests/support/engine/Stage.h"

// The body of who plays here, as it walks, without an avatar.
inline Node& SomebodyWhoWalks(Stage& stage, Vector3 place) {
  Node& body = stage.Add("Me");
  body.SetActive(false);
  BuildPlayer(body);
  PlayerNetworkSetup& setup = *body.Get<PlayerNetworkSetup>();
  setup.mine = setup.avatarLoaded = true;
  body.SetPosition(place);
  body.SetActive(true);
  stage.Run(0.5);
  return body;
}

// Their view from behind themselves, switched on.
inline CameraOrbit& OwnView(const Node& body) {
  Node& view = body.Get<PlayerNetworkSetup>()->cam->node();
  view.SetActive(true);
  return *view.Get<CameraOrbit>();
}
