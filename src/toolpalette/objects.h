// Base classes of tool palettes: a category is a list of objects, such as tools in a palette or palettes in a group.
// Each object has a persistent id, a name and a description, and serializes itself as an XML element of the catalog
// file.
#pragma once
#include <set>

#include "packages/xml.h"

class YbTcCategory;
class YbTcScheme;

// Reads child elements by name; repeated calls return elements of the same name in order.
class ElementReader {
 public:
  explicit ElementReader(const XmlElement& element) : element_(element) {}
  const XmlElement& element() const { return element_; }
  const XmlElement* next(std::wstring_view name);
  // Returns false and leaves `value` unchanged if there is none left.
  bool read(std::wstring_view name, OdString& value);
  bool read(std::wstring_view name, int& value);
  bool read(std::wstring_view name, double& value);

 private:
  const XmlElement& element_;
  std::map<OdString, size_t> passed_;
};
void addValue(XmlElement& element, const wchar_t* name, const OdString& value);
void addValue(XmlElement& element, const wchar_t* name, int value);
void addValue(XmlElement& element, const wchar_t* name, double value);
// In files and menus, "&" is written as "&&".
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
  // Creates an empty object of the same class.
  virtual std::unique_ptr<YbTcObject> createNew(YbTcScheme& scheme) const = 0;
  virtual bool copyFrom(const YbTcObject& other);  // returns false if `other` has another class
  virtual void writeXml(XmlElement& element) const;
  virtual bool readXml(ElementReader& element);

  YbTcScheme& scheme() const { return scheme_; }
  const OdString& id() const { return id_; }
  virtual void newId() { id_ = newObjectId(); }  // also for all objects that it owns
  const OdString& name() const { return name_; }
  void setName(const OdString& name);
  const OdString& description() const { return description_; }
  void setDescription(const OdString& text);
  YbTcCategory* parent() const { return parent_; }

  // Copies an object of any class from any scheme. Returns null on failure.
  static std::unique_ptr<YbTcObject> clone(const YbTcObject& source, YbTcScheme& scheme, bool keepId = false);

 protected:
  void changed() const;

 private:
  friend class YbTcCategory;
  YbTcScheme& scheme_;
  OdString id_, name_, description_;
  YbTcCategory* parent_ = nullptr;
};

// An ordered list of objects. It owns some of them; others are references to objects elsewhere in the scheme.
class YbTcCategory : public YbTcObject {
 public:
  using YbTcObject::YbTcObject;

  virtual bool canOwn(const YbTcObject&) const { return false; }
  virtual bool canReference(const YbTcObject&) const { return false; }
  // Finds or creates the local object to reference in place of one from another scheme. Returns null if there is none.
  virtual YbTcObject* importReference(const YbTcObject&) { return nullptr; }

  int itemCount() const { return int(items_.size()); }
  YbTcObject* itemAt(int index) const;  // null if out of range
  int indexOf(const YbTcObject* item) const;
  template <class T>
  std::vector<T*> itemsOf() const {
    std::vector<T*> found;
    for (const Item& item : items_)
      if (T* fitting = dynamic_cast<T*>(item.object)) found.push_back(fitting);
    return found;
  }
  YbTcObject* findById(const OdString& id) const;   // searches recursively
  bool containsItem(const YbTcObject* item) const;  // searches recursively

  // Index -1 appends. Returns null if the category doesn't accept the object, already has it or is nested too deeply;
  // the caller then keeps ownership.
  YbTcObject* insertItem(int index, std::unique_ptr<YbTcObject>&& item);
  bool insertReference(int index, YbTcObject& item);
  std::unique_ptr<YbTcObject> takeItem(const YbTcObject* item);  // null if it is only a reference
  bool deleteItem(const YbTcObject* item);
  void dropReferences(const YbTcObject* item);  // recursively
  bool moveTo(const YbTcObject* item, int index);
  void clear();
  void sortItems(bool byKind);
  // Merges another version of this list, recursively: adds objects whose ids aren't in `known`.
  void mergeFrom(const YbTcCategory& other, const std::set<OdString>& known);
  void newId() override;
  // Older files can contain copied lists with the ids of the originals. Generates new ids for them, deterministically,
  // so that all programs that share the file agree.
  void renewRepeatedIds();

  YbTcObject* activeChild() const { return active_; }
  bool setActiveChild(YbTcObject* item);

  bool copyFrom(const YbTcObject& other) override;
  void writeXml(XmlElement& element) const override;
  bool readXml(ElementReader& element) override;

 private:
  struct Item {
    YbTcObject* object;
    std::unique_ptr<YbTcObject> owned;  // null for a reference
  };
  bool insert(int index, Item item);
  // Like insertItem, without the check for duplicates.
  YbTcObject* insertNew(int index, std::unique_ptr<YbTcObject>&& item);

  std::vector<Item> items_;
  YbTcObject* active_ = nullptr;
};
