#pragma once
#include <memory>

#include "app/backend/records/Replies.h"

// A scene as the backend keeps it: page by page when a world opens, whole when it is saved. The record of an
// element also travels to everyone in the room when the element is placed.

// A text that others may send as JSON of any sort.
struct QueltJsonBlob {
  static bool Read(std::string& value, const Json& from, JsonRules& rules);
  static void Write(const std::string& value, Json& to, JsonRules& rules) { to = value; }
};
RecordField OlderProps(std::string& properties);  // "props": heard only where the properties are empty

// Where an element stands. Figures are texts, in either notation.
struct ElementPose {
  std::optional<std::string> PositionX, PositionY, PositionZ, ScaleX, ScaleY, ScaleZ, RotationX, RotationY, RotationZ;
  FIELDS(PositionX, PositionY, PositionZ, ScaleX, ScaleY, ScaleZ, RotationX, RotationY, RotationZ)
};

// How it behaves as a thing.
struct ElementBody {
  bool haveAnimation = false;
  float mass = 1;
  bool grabbable = false, distanceGrabbable = false, gravity = true, kinematic = true, frozenPosition = false,
       frozenRotation = false, isTrigger = true, isMeshCollider = false, isMeshVisible = true, isActive = false;
  std::string parent;  // the randomNumber of the element it hangs under
  FIELDS(haveAnimation, mass, grabbable, distanceGrabbable, gravity, kinematic, frozenPosition, frozenRotation,
         isTrigger, isMeshCollider, isMeshVisible, isActive, parent)
};

// What all elements have.
struct IQueltRecord : ElementPose, ElementBody {
  std::optional<std::string> Id;            // "0" until it is saved
  std::optional<std::string> randomNumber;  // who it is, in its scene and in the room

  virtual ~IQueltRecord() = default;
  virtual std::string RecordName() const { return {}; }
  virtual void SetRecordName(std::string_view name) {}
  virtual std::string RecordProps() const { return {}; }
  virtual void SetRecordProps(std::string_view props) {}
  virtual std::unique_ptr<IQueltRecord> Copy() const = 0;
  static std::string NewRandomNumber();
};

struct QueltPdfPage {
  int index = 0;
  std::string url;
  FIELDS(index, url)
};

// A document, picture, film, sound or 3D object.
struct TPDocument final : IQueltRecord {
  bool isUnityEnvironement = false;  // the place itself: saved with the scene, not as a document
  std::optional<std::string> idScene, Titre, Description, Categorie, Fichier, Type, Image;
  std::optional<std::string> Added;  // "1": stands in the world
  int isRessource = 0;
  std::string properties;
  std::vector<QueltPdfPage> pages;

  std::string RecordName() const override { return Titre.value_or(""); }
  void SetRecordName(std::string_view name) override { Titre = name; }
  std::string RecordProps() const override { return properties; }
  void SetRecordProps(std::string_view props) override { properties = props; }
  std::unique_ptr<IQueltRecord> Copy() const override { return std::make_unique<TPDocument>(*this); }
  FIELDS(isUnityEnvironement, Id, idScene, Titre, Description, Categorie, Fichier, Type, Image,
         Inherited<ElementPose>(this), Added, randomNumber, isRessource, Inherited<ElementBody>(this),
         Via<QueltJsonBlob>(properties), OlderProps(properties), OnlyRead(pages))
};

struct TPTexte final : IQueltRecord {
  std::string properties;
  std::optional<std::string> idScene, Text, Couleur, Taille;
  std::optional<std::string> Nom;  // none: it goes by its words

  std::string RecordName() const override { return Nom.value_or(""); }
  void SetRecordName(std::string_view name) override {
    Nom = name.empty() || name == Text ? std::nullopt : std::optional<std::string>(name);
  }
  std::string RecordProps() const override { return properties; }
  void SetRecordProps(std::string_view props) override { properties = props; }
  std::unique_ptr<IQueltRecord> Copy() const override { return std::make_unique<TPTexte>(*this); }
  FIELDS(Via<QueltJsonBlob>(properties), OlderProps(properties), Id, idScene, Text, Couleur, Taille, UnlessNull(Nom),
         Inherited<ElementPose>(this), randomNumber, Inherited<ElementBody>(this))
};

// A light.
struct Lumiere final : IQueltRecord {
  std::string properties;
  std::optional<std::string> idScene, Nom, Type;
  std::optional<std::string> Fov, Near, Far, Color, Intensity, SkyColor, GroundColor, Distance, Decay, Width, Height,
      Angle, Penumbra;

  std::string RecordName() const override { return Nom.value_or(""); }
  void SetRecordName(std::string_view name) override { Nom = name; }
  std::string RecordProps() const override { return properties; }
  void SetRecordProps(std::string_view props) override { properties = props; }
  std::unique_ptr<IQueltRecord> Copy() const override { return std::make_unique<Lumiere>(*this); }
  FIELDS(Via<QueltJsonBlob>(properties), OlderProps(properties), Id, idScene, Nom, Type, Inherited<ElementPose>(this),
         Fov, Near, Far, Color, Intensity, SkyColor, GroundColor, Distance, Decay, Width, Height, Angle, Penumbra,
         randomNumber, Inherited<ElementBody>(this))
};

struct TPCamera final : IQueltRecord {
  std::optional<std::string> idScene, Nom, Fov, Near, Far;

  std::string RecordName() const override { return Nom.value_or(""); }
  void SetRecordName(std::string_view name) override { Nom = name; }
  std::unique_ptr<IQueltRecord> Copy() const override { return std::make_unique<TPCamera>(*this); }
  FIELDS(Id, idScene, Nom, Inherited<ElementPose>(this), Fov, Near, Far, randomNumber, Inherited<ElementBody>(this))
};

struct TPCharacter final : IQueltRecord {
  std::optional<std::string> idElement, Titre, Image, File;

  std::string RecordName() const override { return Titre.value_or(""); }
  void SetRecordName(std::string_view name) override { Titre = name; }
  std::unique_ptr<IQueltRecord> Copy() const override { return std::make_unique<TPCharacter>(*this); }
  FIELDS(Id, idElement, Titre, Image, File, Inherited<ElementPose>(this), randomNumber, Inherited<ElementBody>(this))
};

// A model of the catalogue that was placed.
struct ElementsEnvironnement final : IQueltRecord {
  std::optional<std::string> idElement, idScene, Nom, Image, Folder, MTLFile, OBJFile, Type, idCategorie, Categorie;
  std::string properties;

  std::string RecordName() const override { return Nom.value_or(""); }
  void SetRecordName(std::string_view name) override { Nom = name; }
  std::string RecordProps() const override { return properties; }
  void SetRecordProps(std::string_view props) override { properties = props; }
  std::unique_ptr<IQueltRecord> Copy() const override { return std::make_unique<ElementsEnvironnement>(*this); }
  FIELDS(Id, idElement, idScene, Inherited<ElementPose>(this), Nom, Image, Folder, MTLFile, OBJFile, Type, idCategorie,
         Categorie, randomNumber, Inherited<ElementBody>(this), Via<QueltJsonBlob>(properties))
};

// The place in which a scene plays, and where it stands.
struct EnvironementTransform {
  std::optional<std::string> identifier;  // the key of its content
  std::optional<std::string> positionX, positionY, positionZ, scaleX, scaleY, scaleZ, rotationX, rotationY, rotationZ;
  FIELDS(identifier, positionX, positionY, positionZ, scaleX, scaleY, scaleZ, rotationX, rotationY, rotationZ)
};

struct PaginationCounts {
  int Documents = 0, Lumieres = 0, Cameras = 0, Textes = 0, Characters = 0, ElementsEnvironnement = 0;
  FIELDS(Documents, Lumieres, Cameras, Textes, Characters, ElementsEnvironnement)
};
struct PaginationInfo {
  int page = 0, limit = 0, total = 0;
  bool hasNext = false, hasPrevious = false;
  PaginationCounts counts;
  FIELDS(page, limit, total, hasNext, hasPrevious, counts)
};

struct TP {
  std::optional<std::string> Id, idTp, Titre, Owner, OwnerId, Description, IdentifiantEnvironnement, Environnement,
      bgColor, idUser, Ordre, Image;
  bool Background = false;
  std::optional<std::string> TypeBackground, BackgroundFile;
  std::vector<TPDocument> Documents;
  std::vector<Lumiere> Lumieres;
  std::vector<TPCamera> Cameras;
  std::vector<TPTexte> Textes;
  std::vector<TPCharacter> Characters;
  std::vector<::ElementsEnvironnement> ElementsEnvironnement;
  EnvironementTransform environnementUnity;
  std::optional<PaginationInfo> pagination;
  std::optional<int> Approved;
  std::string ApprovalStatus, ApprovalReason, ApprovalMessage;
  bool OlderEvents = false;  // it has events from before the scripts
  FIELDS(Id, idTp, Titre, Owner, OwnerId, Description, IdentifiantEnvironnement, Environnement, bgColor, idUser, Ordre,
         Image, Background, TypeBackground, BackgroundFile, Documents, Lumieres, Cameras, Textes, Characters,
         ElementsEnvironnement, environnementUnity, pagination, OnlyRead(Approved), OnlyRead(ApprovalStatus),
         OnlyRead(ApprovalReason), OnlyRead(ApprovalMessage), OnlyRead(OlderEvents))

  void Append(TP&& page);  // the elements of a later page
};
using TPTemplate = Reply<TP>;

struct TPPaginatedRequest {
  std::string Id;
  int limit = 10, page = 1;
  FIELDS(Id, limit, page)
};
