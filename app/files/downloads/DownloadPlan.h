#pragma once
#include "engine/bundles/Catalogue.h"

// The bundles that keys need, whether they are here or not: for content of which nobody on this device can tell.
struct DownloadPlan {
  int64_t bytes = 0;
  std::string signature;  // the same as long as the same versions are needed
  std::string manifest;   // "name|stamp|bytes", a line each

  DownloadPlan() = default;
  explicit DownloadPlan(const std::vector<Catalogue::Bundle>& bundles);
  // The bytes left when all of an earlier manifest is here. Another version of a bundle counts again.
  int64_t BytesBeyond(std::string_view earlier) const;
};
