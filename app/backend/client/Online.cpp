/*
 * Keeps the backend's place for the whole process and makes the Web of a run when it is first
 * asked for. The place must be set before that, because Way reads the address and certificate in
 * its constructor.
 */
#include "app/backend/client/Online.h"

#include "base/PerRun.h"
#include "engine/scene/Loop.h"

namespace {

struct Way final : Object {
  Way() {
    if (!Online::Backend().certificate.empty()) web.Trust(Online::Backend().address, Online::Backend().certificate);
    web.SetHome(Online::Backend().address);
    Loop::Now().network.Listen(this, &Way::Pump);
  }
  void Pump() { web.Pump(); }
  Web web;
};
PerRun<Own<Way>> way;

Online::Place& Chosen() {
  static Online::Place place;
  return place;
}

}  // namespace

void Online::Use(Place place) { Chosen() = std::move(place); }
const Online::Place& Online::Backend() { return Chosen(); }

Web& Online::Way() {
  if (!way.Get()) way = Make<::Way>();
  return way.Get()->web;
}
