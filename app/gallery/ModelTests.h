#pragma once
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/making/library/preview/QueltModelStage.h"

// Try what the program does to the size of models, on a file of one's choice, and show what comes of it.
namespace Quelt::UI {

class ModelTest : public Component {
 public:
  Ref<QueltButton> pickButton;
  Ref<Label> statusText;
  Ref<Node> spawnPoint;  // where a model stands; its picture is shown beside the button
  Ref<TextureImage> view;
  std::string exportSubfolder;

  void OnPickClicked();
  void OnCreate() override;

 protected:
  ModelTest(std::string_view prefix, std::string_view titleKey) : prefix_(prefix), titleKey_(titleKey) {}
  virtual Task<> Handle(std::string path) = 0;
  virtual std::string Cancelled() const = 0;
  void SetStatus(const std::string& text);
  void Place(const Ref<Node>& model);
  std::string Target(const std::string& name) const;  // in the folder for what is written
  Ref<Node> _currentSpawn;

 private:
  std::string prefix_, titleKey_;
  Own<QueltModelStage> stage_;
};

// Rewrites the file's header alone.
class GlbHeaderRewriterTestController final : public ModelTest {
 public:
  GlbHeaderRewriterTestController() : ModelTest("[GlbHeaderRewriterTest] ", "gallery.models.header.title") {
    exportSubfolder = "GlbHeaderNormalized";
  }

 private:
  Task<> Handle(std::string path) override { return HandleAsync(std::move(path)); }
  Task<> HandleAsync(std::string path);
  std::string Cancelled() const override { return "[Header] Canceled."; }
};

// Measures the loaded model.
class GlbNormalizerTestController final : public ModelTest {
 public:
  GlbNormalizerTestController() : ModelTest("[GlbNormalizerTest] ", "gallery.models.normal.title") {
    exportSubfolder = "GlbNormalized";
  }
  void OnCreate() override;

 private:
  Task<> Handle(std::string path) override { return HandlePickedAsync(std::move(path)); }
  Task<> HandlePickedAsync(std::string path);
  std::string Cancelled() const override { return "File pick canceled."; }
};

// Shows it as the file has it.
class GlbRawSpawnTestController final : public ModelTest {
 public:
  GlbRawSpawnTestController() : ModelTest("[GlbRawSpawnTest] ", "gallery.models.raw.title") {}

 private:
  Task<> Handle(std::string path) override { return HandleAsync(std::move(path)); }
  Task<> HandleAsync(std::string path);
  std::string Cancelled() const override { return "[Raw] Canceled."; }
};

}  // namespace Quelt::UI
