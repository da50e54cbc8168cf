#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "base/Task.h"
#include "base/data/Json.h"
#include "base/data/Record.h"

struct UploadModelConfig {
  struct Category {
    std::string id, categorie;
    FIELDS(id, categorie)
  };
  struct Choice {
    std::string value, text;
    FIELDS(value, text)
  };
  std::vector<Category> categorie;
  std::vector<Choice> download, license;
  FIELDS(categorie, download, license)
};

struct Upload3DModel {
  std::string Titre, Description, Categorie;
  std::vector<std::string> tags;
  std::string Download, License, Price = "0";
  FIELDS(Titre, Description, Categorie, tags, Download, License, Price)
};

// The form with which somebody gives a model of theirs to the catalogue, for everybody.
class ModelUpload final : public Object {
 public:
  static constexpr size_t ShortestWords = 3;
  static constexpr uint64_t MostBytes = 200 << 20;
  static void Open(Action<> shared = {});  // told when the catalogue has it
  static void Close();                     // what is being sent goes on

 private:
  using QueltButton = Quelt::Creator::QueltButton;
  void Build();
  QueltButton& FileRow(std::string_view key, std::string_view tip, std::vector<std::string> endings, std::string& path);
  Task<> Configure();
  std::string Problem() const;  // with what is filled in; empty: none
  Task<> Send();
  void Say(const std::string& words, Quelt::UI::ColorRole colour);
  void Busy(bool busy);

  Own<Quelt::Creator::CreatorModal> modal_;
  Action<> shared_;
  UploadModelConfig config_;
  std::string language_;            // that of the choices; empty: there are none yet
  std::string model_, picture_;     // paths
  std::vector<Ref<Label>> chosen_;  // what is said of them
  Ref<TextField> name_, about_;
  Ref<DropDown> category_, license_, access_;
  Ref<Label> status_;
  Ref<QueltButton> send_;
  bool busy_ = false;
};
