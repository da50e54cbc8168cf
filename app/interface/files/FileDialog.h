#pragma once
#include "app/interface/files/FolderView.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::UI {

// A window over everything else in which a file is found, or a place for a new one. There is one at a time: another
// question drops the first.
class FileDialog final : public Component, public SizeHandler {
 public:
  static constexpr int Order = 0, CanvasOrder = 32000;
  struct Request {
    std::string_view titleKey, buttonKey;
    std::string folder;
    QueltFilePicker::Extensions extensions;
    bool multiple = false, save = false;
    std::string fileName;  // proposed for a file to be saved
    Action<const QueltFilePicker::Paths&> chosen;
    Action<> dropped;
  };
  static void Open(Request request);
  static bool IsOpen();

  void OnFrame() override;
  void OnResized() override;  // no larger than the screen

 private:
  void Build();
  void BuildPlaces(Node& parent);
  void BuildFoot(Node& card);
  void Show(const std::string& folder);
  void Up();
  void Drop();
  void Finish(const QueltFilePicker::Paths& paths);
  void Confirm();
  void Picked();  // other files are marked: one to be saved takes the name of the marked one
  void Named(const std::string&) { Judge(); }
  void Judge();  // whether it may go on, and what there is to say about it
  std::string Target() const;

  Request request_;
  Ref<Box> card_;
  std::vector<QueltFilePicker::Place> places_;
  std::vector<Ref<QueltButton>> placeButtons_;
  Ref<FolderView> view_;
  Ref<QueltButton> confirm_, up_;
  Ref<Label> where_, note_;
  Ref<TextField> name_;
};

}  // namespace Quelt::UI
