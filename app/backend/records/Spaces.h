#pragma once
#include "app/backend/records/Replies.h"

// Spaces ("TP"), which are groups of scenes, and the lists of both.

struct SimpleTP {
  std::string Date;  // "yyyy-MM-dd HH:mm:ss"
  std::string Id, Type, Titre, Owner, OwnerId, Description, Categorie;
  std::string Tags;  // separated by commas
  std::string Image;
  std::string See;  // "1": listed, "3": asks for a password, anything else: not listed
  std::string Download, Environnement, bgColor, idUser, Price;
  std::string Password;  // not empty when it asks for one
  std::string Etat;      // "0": gone from the lists
  std::optional<int> player_count, ApprovedScenes;
  FIELDS(Date, Id, Type, Titre, Owner, OwnerId, Description, Categorie, Tags, Image, See, Download, Environnement,
         bgColor, idUser, Price, Password, Etat, UnlessNull(player_count), UnlessNull(ApprovedScenes))
};
using SimpleTPTemplate = Reply<std::vector<SimpleTP>>;

struct TpListQuery {
  int page = 1, limit = 0;
  std::string query;
  FIELDS(page, limit, query)
};
struct TpListPaging {
  int page = 0, limit = 0, total = 0, totalItems = 0;
  bool hasNext = false, hasPrevious = false;
  FIELDS(page, limit, total, totalItems, hasNext, hasPrevious)
};
struct TpListPage : Reply<std::vector<SimpleTP>> {
  std::string query;
  std::optional<TpListPaging> pagination;
  FIELDS(Inherited<Reply<std::vector<SimpleTP>>>(this), query, pagination)
};

struct TPScene {
  std::optional<std::string> Id, IdTPS, Titre, Description;  // to ask for a list, Id is that of the space
  Json Categorie, Tags;                                      // of any sort, and kept so
  std::optional<std::string> Image, See, Download, Environnement, bgColor, idUser, Price, Ordre, environnementUnity;
  std::optional<int> player_count;
  std::optional<std::string> Code;
  std::optional<int> Approved;  // older: counts only without an ApprovalStatus; 0 is a draft
  std::string ApprovalStatus;   // "draft", "sent", "approved", "rejected", "revoked"
  std::string ApprovalReason, ApprovalMessage;
  std::string Visibility;  // "unlisted", "private", "password"; anything else is listed
  std::optional<bool> Protected, Secured;
  FIELDS(Id, IdTPS, Titre, Description, Categorie, Tags, Image, See, Download, Environnement, bgColor, idUser, Price,
         Ordre, environnementUnity, UnlessNull(player_count), UnlessNull(Code), OnlyRead(Approved),
         OnlyRead(ApprovalStatus), OnlyRead(ApprovalReason), OnlyRead(ApprovalMessage), OnlyRead(Visibility),
         OnlyRead(Protected), OnlyRead(Secured))
};
using TPSceneTemplate = Reply<std::vector<TPScene>>;

struct TPMinified {
  std::string Id, idTp, Titre, TitreTp, Description, Owner, OwnerId;
  bool secured = false;  // asks for a password before anyone enters
  std::optional<std::string> Code, Image;
  std::optional<int> Approved;
  std::optional<std::string> ApprovalStatus;
  FIELDS(Id, idTp, Titre, TitreTp, Description, Owner, OwnerId, secured, UnlessNull(Code), UnlessNull(Image),
         UnlessNull(Approved), UnlessNull(ApprovalStatus))
};
using TPTemplateMinified = Reply<TPMinified>;

struct TPCategory {
  std::string id, categorie;
  FIELDS(id, categorie)
};

// A new space or scene, or what is changed of the one with that Id: what is null stays as it is.
struct TPCreation {
  std::optional<std::string> Id, Type, Titre, Description, Categorie;
  std::optional<std::vector<std::string>> Tags;
  std::optional<int> See;
  std::optional<std::string> Password;
  FIELDS(Id, Type, Titre, Description, Categorie, Tags, See, Password)
};

struct SceneCreation {
  std::optional<std::string> idTp, Id, Titre, Environnement, Description, environnementUnity, Visibility;
  // Not there: the scene's password stays as it is. There, but null: it goes.
  std::optional<std::optional<std::string>> Password;
  FIELDS(idTp, Id, Titre, Environnement, Description, environnementUnity, UnlessNull(Visibility), Password)
};

struct TPCreationResult {
  bool Success = false;
  std::string id;
  FIELDS(Success, id)
};

struct TPDocumentsGet {
  std::string Id;
  FIELDS(Id)
};
struct TPDocumentsGetResult {
  std::string Id, fichier, titre, description, type;
  FIELDS(Id, fichier, titre, description, type)
};
struct TPDocumentsPost {
  std::string idScene, Titre, Description, Type, Categorie;
  FIELDS(idScene, Titre, Description, Type, Categorie)
};
struct TPDocumentsPostResult {
  std::string id, idScene, fichier, titre, description, type;
  bool success = false;
  FIELDS(id, idScene, fichier, titre, description, type, success)
};
