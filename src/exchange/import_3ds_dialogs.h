// Dialogs of 3DSIN.
#pragma once
#include "core/array.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

// One layer for each object, one for each material, or a common one (COLORNONE, AVLAYER).
enum class LayerOf3ds { kObject, kMaterial, kColor, kVisible };
// For objects with several materials: ask, split the object, or use the last material.
enum class MaterialsOf3ds { kAsk, kSplit, kLast, kNone };

// Selection of the objects to import. An entry for the scene's settings is moved between the lists like an object.
class CKV3DSinFileInputDlg final : public CKvUiDialog {
 public:
  CKV3DSinFileInputDlg(const OdArray<OdString>& names, int layerChoice, int materialChoice);

  OdArray<OdString> selectedNames() const;
  int layerChoice() const { return layerChoice_; }
  int materialChoice() const { return materialChoice_; }
  LayerOf3ds layers() const { return LayerOf3ds(layerChoice_); }
  MaterialsOf3ds materials() const { return MaterialsOf3ds(materialChoice_); }

 private:
  struct Row {
    OdString name;
    bool isSelected = false;
  };
  BOOL OnInitDialog() override;
  void OnOK() override;
  void fill();
  void listClicked(int id);
  void move(bool toSelected, bool all);
  void accept();

  std::map<OdString, Row> rows_;  // by displayed text
  bool headingIsSelected_ = false;
  int layerChoice_, materialChoice_;
};

// Asks what to do with an object that has several materials.
class CKvMaterialWarningDlg final : public CKvUiDialog {
 public:
  CKvMaterialWarningDlg(const OdString& object, const OdArray<OdString>& materials);

  MaterialsOf3ds materials() const;               // never returns kAsk
  int pickedMaterial() const { return picked_; }  // index, or -1 if none was picked

 private:
  BOOL OnInitDialog() override;
  void choiceChanged();

  const OdString message_;
  const OdArray<OdString> names_;
  int choice_ = 0, picked_ = -1;
};
