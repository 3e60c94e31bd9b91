// What 3DSIN asks about the scene that it has read.
#pragma once
#include "core/array.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

enum class LayerOf3ds { kObject, kMaterial, kColor, kVisible };  // one for each object, for each material, or for all
// What becomes of an object with several materials: the user is asked, it is split, or the last one counts.
enum class MaterialsOf3ds { kAsk, kSplit, kLast, kNone };

// Which objects to take. An entry for the settings of the scene goes from list to list like an object.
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

  std::map<OdString, Row> rows_;  // by what the lists show
  bool headingIsSelected_ = false;
  int layerChoice_, materialChoice_;
};

// An object has several materials.
class CKvMaterialWarningDlg final : public CKvUiDialog {
 public:
  CKvMaterialWarningDlg(const OdString& object, const OdArray<OdString>& materials);

  MaterialsOf3ds materials() const;               // never kAsk
  int pickedMaterial() const { return picked_; }  // -1: none

 private:
  BOOL OnInitDialog() override;
  void choiceChanged();

  const OdString message_;
  const OdArray<OdString> names_;
  int choice_ = 0, picked_ = -1;
};
