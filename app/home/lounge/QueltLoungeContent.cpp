/*
 * Gives the hall's environment to RoomLight under the Hall entry and withdraws it by forgetting
 * that entry; a hall without fog is sent with a density of 0.
 */
#include "app/home/lounge/QueltLoungeContent.h"

#include "app/space/surroundings/RoomLight.h"

void QueltLoungeLighting::Apply() {
  RoomLight::Say(RoomLight::Hall, {.sky = hall.sky,
                                   .ambient = hall.ambient,
                                   .grids = hall.grids,
                                   .fog = RoomLight::Fog{hall.fogColor, hall.fog ? hall.fogDensity : 0},
                                   .shadowBox = hall.shadowBox});
}

void QueltLoungeLighting::Restore() { RoomLight::Forget(RoomLight::Hall); }
