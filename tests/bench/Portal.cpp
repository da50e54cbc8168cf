#include "app/Start.h"
#include "app/making/portal/MyTpLister.h"
#include "app/making/portal/TPAllInterfacesManager.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/HomeWeb.h"

// From the click until the first of 500 spaces of one's own are seen, with the request in between.
MEASURE("portal.open", "ms") {
  Stage stage(StartQuelt);
  HomeWeb web;
  web.Furnish(500);
  web.Open(stage);
  stage.Run(0.5);
  auto& pages = *stage.Find("Menus/PortalPanel").Get<TPAllInterfacesManager>();
  pages.node().SetActive(true);
  auto open = [&] {
    pages.ShowTpListInterface();
    while (!pages.node().Below<TPElement>(false)) stage.Frame();
  };
  open();
  return Quickest(5, open) * 1000;
}
