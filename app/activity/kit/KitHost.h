#pragma once
#include <map>

#include "app/interface/panels/Studio.h"
#include "base/Only.h"
#include "rooms/notebooks/Notebook.h"

class RoomPlayer;

namespace Quelt::Creator {

// Who hosts a session reads everybody's notebook here, also of those who have left, and takes it home as a PDF.
class KitHost final : public Component {
 public:
  static void Register();
  static bool IsOpen() { return instance_ && instance_->studio_ && instance_->studio_->IsShown(); }
  static void Open();

  // The pages of a notebook, with the photos that can be had.
  static Task<std::string> Pdf(Notebook book, std::string whose);

  void OnCreate() override;
  void OnFrame() override;

 private:
  struct Reader {
    std::string name;
    Color colour;
    int clues = 0;
    bool team = false, here = true;
  };
  void Look();  // who is here
  void Show();
  void DrawList();
  void Choose(const std::string& owner);
  Task<> Read(std::string owner);
  void Draw();
  void DrawClues(Node& card);
  void DrawPhotos(Node& card);
  void DrawMore(Node& page);
  Task<> Export();

  static inline Only<KitHost> instance_;
  Own<Studio> studio_;
  std::map<std::string, Reader> readers_;  // by the owner of their notebook, of this session
  std::string session_, chosen_, said_;
  std::optional<Notebook> book_;  // of the chosen one, as it is shown
  bool look_ = true, exporting_ = false;
};

}  // namespace Quelt::Creator
