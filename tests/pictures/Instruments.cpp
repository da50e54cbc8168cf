/*
 * Sets up one lab table, lets it run for 45 so that the running devices have something to show,
 * and then photographs it from three places. Between the pictures just the view changes.
 */
#include "app/lab/core/LabWear.h"
#include "tests/pictures/LabTable.h"

using namespace Quelt::Interactables;

// Instruments and protective wear on a table: the plate glows, its water is hot, the stopwatch runs.
PICTURE("lab-instruments") {
  LabTable table;
  if (!table.Come()) return;
  LabObject& plate = *table.Put("heater", {-0.32f, 0, 0}).Get<LabObject>();
  plate.Force("target", 250);
  plate.Force("on", true);
  LabContainer& water = table.Glass("beaker", {-0.32f, 0.084f, 0.02f}, "water", 120);
  // Set directly, so the water need not be warmed from cold by the plate first.
  water.SetTemperature(70);
  table.Put("thermometer", {-0.3f, 0.088f, 0.03f});
  Node& spare = table.Put("thermometer", {});  // lies on the bench
  // SetPosition takes a place in the world, so the table's height is added here, unlike in Put.
  spare.SetPosition({0.02f, LabTable::High + 0.005f, -0.15f});
  spare.SetRotation(Quaternion::Around(Forward, 90));
  LabObject& watch = *table.Put("stopwatch", {0, 0, 0}).Get<LabObject>();
  for (const ActionDef& action : watch.Def()->actions) {
    if (action.id == "startstop") action.run(watch);
  }
  table.Put("holder", {0.13f, 0, -0.05f});
  table.Put("goggles", {0.28f, 0, 0});
  table.Put("gloves", {0.5f, 0, 0});
  // Put counts height from the table top; minus High brings the coat down to the floor.
  table.Put("coat", {0.75f, -LabTable::High, 0.9f});
  table.mila.Run(45);
  table.Look({0.05f, 0.35f, -1.3f}, 12);
  table.Save("lab-instruments.png");
  table.Look({-0.28f, 0.14f, -0.55f}, 8);
  table.Save("lab-heater.png");
  table.Look({0.75f, 0.35f, -1.6f}, 2);
  table.Save("lab-coat.png");
}
