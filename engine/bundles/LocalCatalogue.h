#pragma once
#include "engine/bundles/Catalogue.h"

// Everything that comes with the program: templates, scenes and built-in resources. Nothing is ever missing.
class LocalCatalogue final : public Catalogue {
 public:
  static void Label(std::string label, std::string key);  // at start-up, beside the content itself

  bool Has(std::string_view key) const override;
  std::vector<std::string> Labelled(std::string_view label) const override;
  std::vector<Bundle> Missing(std::string_view) const override { return {}; }
  Task<> Download(Bundle bundle, Action<int64_t> came, Cancel cancel) override;
  Task<Own<Object>> Load(std::string key, const std::type_info* type) override;
};
