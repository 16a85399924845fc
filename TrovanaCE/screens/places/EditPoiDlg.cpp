#include "screens/places/EditPoiDlg.h"

#include <algorithm>
#include <optional>

#include "TrFind/Dlg/PoiCategoriesDlg.h"
#include "TrUtils/text/Format.h"
#include "controls/keyboard/Keyboard.h"
#include "controls/keyboard/TrInputDialog.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "mapdata/objects/UserLayer.h"
#include "poidata/search/ChartLayers.h"
#include "poidata/search/PoiText.h"
#include "skin/TrResources.h"
#include "style/TrDictionary.h"

namespace {

constexpr uint16_t kNewClass = 18888;
constexpr std::u16string_view kCategoryKey = u"category", kDeleteAction = u"delete";
enum AttributeType { kInteger = 1, kFloat = 2, kDouble = 3, kText = 4, kList = 6 };

std::optional<LayerObject> ReadObject(const UserLayer& layer, ObjectHandle handle) {
  LayerObject object;
  const MapObjectSet& set = *layer.GetSet();
  if (!set.GetObjectPoint(handle, object.at) || !set.GetObjectText(handle, object.text)) return {};
  return object;
}

template <class T>
T ValueOf(const ObjectText& text, uint16_t code) {
  const auto found = std::ranges::find(text.attributes, code, &AttributeValue::code);
  const T* value = found != text.attributes.end() ? std::get_if<T>(&found->value) : nullptr;
  return value ? *value : T();
}

// Sets an attribute. An empty value removes it.
void SetValue(ObjectText& text, uint16_t code, AttributeValue::Value value) {
  if (value.index() == 0) return void(std::erase_if(text.attributes, [code](auto& a) { return a.code == code; }));
  const auto found = std::ranges::find(text.attributes, code, &AttributeValue::code);
  AttributeValue& attribute = found != text.attributes.end() ? *found : text.attributes.emplace_back();
  attribute.code = code;
  attribute.value.swap(value);
}

class EditPOIDlg final : public TrMenuDialog {
public:
  EditPOIDlg(TrDialog* owner, UserLayer& layer, const TrDictionary& dictionary, LayerObject object, bool isStored);

  // False when the user gave no new name.
  bool AskName(TrDialog* owner);
  void Save();
  void Run();

private:
  uint16_t Label() const { return static_cast<uint16_t>(dictionary_.GetHeaderLabel()); }
  void BuildItems();
  void AddItem(int32_t attr, int32_t definition);
  void AddChoices(int32_t attr, std::u16string_view acronym, const std::vector<uint16_t>& checked);
  AttributeValue::Value ValueOfItem(const SettingsNode& item) const;
  void CollectValues();
  void ChooseCategory();
  void Delete();
  void Finish(LayerChange change);

  void EditSetting(SettingsNode& item) override;
  void OnNext() override { Save(); }
  void OnLayoutBound() override;

  UserLayer& layer_;
  const TrDictionary& dictionary_;
  std::optional<LayerObject> stored_;  // A new object has none.
  LayerObject object_;
  SettingsList items_;  // An item's index is the code of its attribute, and a choice's index is its value.
};

EditPOIDlg::EditPOIDlg(TrDialog* owner, UserLayer& layer, const TrDictionary& dictionary, LayerObject object,
                       bool isStored)
    : TrMenuDialog(owner, u"EditPOIDlg"),
      layer_(layer),
      dictionary_(dictionary),
      stored_(isStored ? std::optional(object) : std::nullopt),
      object_(std::move(object)) {
  SetActionHandler(u"StdButtonClose", [this] { Save(); });
  SetActionHandler(kDeleteAction, [this] { Delete(); });
}

bool EditPOIDlg::AskName(TrDialog* owner) {
  TrInputDialog input(u"EditKbd_Dlg", owner, u"@Name", ValueOf<std::u16string>(object_.text, Label()));
  const bool isConfirmed = input.DoModal() == kDialogOk;
  if (input.accepted) {
    SetValue(object_.text, Label(), input.text);
    SetChanged();
  }
  if (isConfirmed && input.text.empty()) Finish(LayerChange::kRefused);
  return input.accepted && !input.text.empty();
}

void EditPOIDlg::Run() {
  BuildItems();
  DoModal();
}

void EditPOIDlg::OnLayoutBound() {
  TrMenuDialog::OnLayoutBound();
  GetKeyboard()->SetItemEnabled(kDeleteAction, stored_.has_value());
}

// The items

void EditPOIDlg::BuildItems() {
  items_.Clear();
  const int32_t node = dictionary_.FindObjByCode(object_.text.code);
  // An object of a class that the dictionary doesn't know can still be named, and be given another.
  AddItem(TrDictionary::kNone, dictionary_.FindAttrDef(Label()));
  items_.AddString(kCategoryKey, GetDisplayName(dictionary_, node), true);
  for (int32_t attr = dictionary_.FirstAttr(node); attr != TrDictionary::kNone; attr = dictionary_.NextAttr(attr)) {
    const std::u16string_view acronym = dictionary_.GetAcron(attr);
    if (acronym.empty() || acronym == kUsageAttribute) continue;
    const int32_t definition = dictionary_.FindAttrDefByAcron(acronym);
    if (dictionary_.GetCode(definition) != Label()) AddItem(attr, definition);
  }
  SetItems(items_);
}

void EditPOIDlg::AddItem(int32_t attr, int32_t definition) {
  const uint16_t code = dictionary_.GetCode(definition);
  const std::u16string_view acronym = dictionary_.GetAcron(definition);
  const std::u16string_view key = acronym.empty() ? dictionary_.GetName(definition) : acronym;
  const ObjectText& text = object_.text;
  switch (dictionary_.GetType(definition)) {
    case kInteger:
      items_.AddInt(key, ValueOf<int32_t>(text, code), true);
      break;
    case kFloat:
      items_.AddDouble(key, ValueOf<float>(text, code), true);
      break;
    case kDouble:
      items_.AddDouble(key, ValueOf<double>(text, code), true);
      break;
    case kText:
      items_.AddString(key, ValueOf<std::u16string>(text, code), true);
      break;
    case kList:
      AddChoices(attr, key, ValueOf<std::vector<uint16_t>>(text, code));
      break;
    default:
      return;
  }
  items_.At(items_.Count() - 1).index = code;
}

void EditPOIDlg::AddChoices(int32_t attr, std::u16string_view acronym, const std::vector<uint16_t>& checked) {
  SettingsList& choices = items_.AddGroup(acronym, true);
  const auto names = dictionary_.GetAttrList(acronym);
  for (const int32_t value : dictionary_.GetVals(attr)) {
    const auto found = names.find(value);
    if (found == names.end()) continue;
    const std::u16string text = Localize(u"@" + std::u16string(found->second.acronym), found->second.name);
    choices.AddOption(text, std::ranges::count(checked, value) != 0).index = value;
  }
}

AttributeValue::Value EditPOIDlg::ValueOfItem(const SettingsNode& item) const {
  switch (dictionary_.GetAttrDefType(static_cast<uint32_t>(item.index))) {
    case kInteger:
      return item.Int();
    case kFloat:
      return static_cast<float>(std::clamp<double>(item.Double(), -FLT_MAX, FLT_MAX));
    case kDouble:
      return item.Double();
    case kText:
      return item.Text();
  }
  std::vector<uint16_t> checked;
  for (const SettingsNode& choice : item.children) {
    if (choice.IsChecked()) checked.push_back(static_cast<uint16_t>(choice.index));
  }
  if (checked.empty()) return {};
  return checked;
}

// What the user hasn't touched stays as it is, and so does what the screen doesn't show, such as the count of uses.
void EditPOIDlg::CollectValues() {
  for (const SettingsNode& item : items_) {
    if (item.changed && item.index != -1) SetValue(object_.text, static_cast<uint16_t>(item.index), ValueOfItem(item));
  }
}

void EditPOIDlg::EditSetting(SettingsNode& item) {
  item.index == -1 ? ChooseCategory() : TrMenuDialog::EditSetting(item);
}

// A whole category stands for its first class.
void EditPOIDlg::ChooseCategory() {
  const std::shared_ptr<const MapObjectSet> set = layer_.GetSet();
  TrDictionary* dictionary = GetSetDictionary(*set);
  if (!dictionary) return;
  const auto choice = PoiCategoriesDlg::Choose(this, PoiCategoriesDlg::Mode::kEdit, *dictionary, set->GetTypeCodes());
  if (!choice) return;
  const int32_t first = dictionary_.FirstObj(choice->node);
  const uint16_t code = dictionary_.GetCode(first != TrDictionary::kNone ? first : choice->node);
  if (code == TrDictionary::kNoCode) return;
  CollectValues();
  object_.text.code = code;
  SetChanged();
  BuildItems();
}

// The layer

void EditPOIDlg::Save() {
  CollectValues();
  ObjectHandle handle = kNoObject;
  const LayerChange change = stored_ ? layer_.Replace(*stored_, object_, &handle) : layer_.Add(object_, &handle);
  const auto shown = change != LayerChange::kRefused ? ReadObject(layer_, handle) : std::nullopt;
  if (change == LayerChange::kSaved) {
    stored_ = shown;
  } else if (shown) {
    // The file still has the old object, and the map must not show what a restart would take away.
    stored_ ? layer_.Replace(*shown, *stored_) : layer_.Delete(*shown);
  }
  Finish(change);
}

void EditPOIDlg::Delete() {
  if (!stored_) return;
  const std::u16string question = FillName(Localize(u"@ask_delete"), ValueOf<std::u16string>(stored_->text, Label()));
  if (GetApp().ShowMessage(question, MessageButtons::kYesNo) != MessageAnswer::kYes) return;
  const LayerChange change = layer_.Delete(*stored_);
  if (change == LayerChange::kUnsaved) layer_.Add(*stored_);
  Finish(change);
}

// After a failure the screen stays, with all that was typed.
void EditPOIDlg::Finish(LayerChange change) {
  if (change == LayerChange::kSaved) return CloseOk();
  GetApp().ShowMessage(
      change == LayerChange::kRefused
          ? Localize(u"@say_place_refused", u"The place can't be saved like this. Please check its name.")
          : Localize(u"@say_bookmarks_not_saved", u"The favourites could not be saved."));
}

// Null when there is no such layer, or nothing knows its classes.
UserLayer* FindLayer(ObjectLayer which) {
  UserLayers* layers = GetCoreContext().ownObjects;
  UserLayer* layer = layers && IsOwnLayer(which) ? &layers->Of(which) : nullptr;
  return layer && layer->GetSet() && GetSetDictionary(*layer->GetSet()) ? layer : nullptr;
}

}  // namespace

void RunEditPoiDialog(TrDialog* owner, ObjectLayer which, ObjectHandle handle, bool editName) {
  UserLayer* layer = FindLayer(which);
  const std::optional<LayerObject> object = layer ? ReadObject(*layer, handle) : std::nullopt;
  if (!object) return;
  EditPOIDlg dialog(owner, *layer, *GetSetDictionary(*layer->GetSet()), *object, true);
  // The name counts at once, since many leave the screen behind it by its arrow.
  if (editName && dialog.AskName(owner)) dialog.Save();
  dialog.Run();
}

void RunNewPoiDialog(TrDialog* owner, ObjectLayer which, GeoPoint point) {
  UserLayer* layer = FindLayer(which);
  if (!layer || !point.IsSet()) return;
  EditPOIDlg dialog(owner, *layer, *GetSetDictionary(*layer->GetSet()), {GeoToMap(point), {kNewClass, {}}}, false);
  if (dialog.AskName(owner)) dialog.Run();
}
