// What tool palettes are made of: tools in palettes, palettes in groups. Each object has an identity that stays the
// same in files, a name and a description, and writes itself into an element of the catalog file.
#pragma once
#include <set>

#include "packages/xml.h"

class YbTcCategory;
class YbTcScheme;

// The children of an element in their order: those of one name come one after another.
class ElementReader {
 public:
  explicit ElementReader(const XmlElement& element) : element_(element) {}
  const XmlElement& element() const { return element_; }
  const XmlElement* next(std::wstring_view name);
  bool read(std::wstring_view name, OdString& value);  // false, the value untouched, when there is no more
  bool read(std::wstring_view name, int& value);
  bool read(std::wstring_view name, double& value);

 private:
  const XmlElement& element_;
  std::map<OdString, size_t> passed_;
};
void addValue(XmlElement& element, const wchar_t* name, const OdString& value);
void addValue(XmlElement& element, const wchar_t* name, int value);
void addValue(XmlElement& element, const wchar_t* name, double value);
// Names in files and in menus have each "&" doubled.
OdString withDoubledAmpersands(OdString name);
OdString withSingleAmpersands(OdString name);
OdString newObjectId();  // "90C4E7B9-ECD3-4CCE-8FCA-55CDDF3BA802"

class YbTcObject {
 public:
  explicit YbTcObject(YbTcScheme& scheme) : scheme_(scheme), id_(newObjectId()) {}
  virtual ~YbTcObject() = default;
  YbTcObject(const YbTcObject&) = delete;

  virtual const wchar_t* classId() const = 0;
  virtual const wchar_t* xmlElementName() const = 0;
  virtual std::unique_ptr<YbTcObject> createNew(YbTcScheme& scheme) const = 0;  // empty, of the same class
  virtual bool copyFrom(const YbTcObject& other);                               // false for another class
  virtual void writeXml(XmlElement& element) const;
  virtual bool readXml(ElementReader& element);

  YbTcScheme& scheme() const { return scheme_; }
  const OdString& id() const { return id_; }
  virtual void newId() { id_ = newObjectId(); }  // for all that it owns, too
  const OdString& name() const { return name_; }
  void setName(const OdString& name);
  const OdString& description() const { return description_; }
  void setDescription(const OdString& text);
  YbTcCategory* parent() const { return parent_; }

  // Of any class and any scheme; null when it can't be copied.
  static std::unique_ptr<YbTcObject> clone(const YbTcObject& source, YbTcScheme& scheme, bool keepId = false);

 protected:
  void changed() const;

 private:
  friend class YbTcCategory;
  YbTcScheme& scheme_;
  OdString id_, name_, description_;
  YbTcCategory* parent_ = nullptr;
};

// A list of objects. It owns some kinds; others live elsewhere in the scheme, and it only shows them.
class YbTcCategory : public YbTcObject {
 public:
  using YbTcObject::YbTcObject;

  virtual bool canOwn(const YbTcObject&) const { return false; }
  virtual bool canReference(const YbTcObject&) const { return false; }
  // What stands here for an object of another scheme; null when there is nothing.
  virtual YbTcObject* importReference(const YbTcObject&) { return nullptr; }

  int itemCount() const { return int(items_.size()); }
  YbTcObject* itemAt(int index) const;  // null outside
  int indexOf(const YbTcObject* item) const;
  template <class T>
  std::vector<T*> itemsOf() const {
    std::vector<T*> found;
    for (const Item& item : items_)
      if (T* fitting = dynamic_cast<T*>(item.object)) found.push_back(fitting);
    return found;
  }
  YbTcObject* findById(const OdString& id) const;   // at any depth
  bool containsItem(const YbTcObject* item) const;  // at any depth

  // Index -1: the end. Null when the category takes no such object, has it already or lies too deep for it; it stays
  // the caller's then.
  YbTcObject* insertItem(int index, std::unique_ptr<YbTcObject>&& item);
  bool insertReference(int index, YbTcObject& item);
  std::unique_ptr<YbTcObject> takeItem(const YbTcObject* item);  // null for one that it only shows
  bool deleteItem(const YbTcObject* item);
  void dropReferences(const YbTcObject* item);  // at any depth
  bool moveTo(const YbTcObject* item, int index);
  void clear();
  void sortItems(bool byKind);
  // What another state of this list has at any depth, and what wasn't known yet: by identity.
  void takeNew(const YbTcCategory& other, const std::set<OdString>& known);
  void newId() override;
  // In older files copied lists hold copies that still bear the identities of their originals. Programs that share the
  // file come to the same new ones.
  void renewRepeatedIds();

  YbTcObject* activeChild() const { return active_; }
  bool setActiveChild(YbTcObject* item);

  bool copyFrom(const YbTcObject& other) override;
  void writeXml(XmlElement& element) const override;
  bool readXml(ElementReader& element) override;

 private:
  struct Item {
    YbTcObject* object;
    std::unique_ptr<YbTcObject> owned;  // null: it lives elsewhere
  };
  bool insert(int index, Item item);
  YbTcObject* insertNew(int index, std::unique_ptr<YbTcObject>&& item);  // insertItem of one that isn't there

  std::vector<Item> items_;
  YbTcObject* active_ = nullptr;
};
