// Reads PDF files for graphics/pdf_file.h. Nothing else knows the library that does the work.
#include <gio/gio.h>
#include <poppler.h>

#include "graphics/pdf_file.h"
#include "graphics/pixels.h"

namespace {

struct Unref {
  void operator()(void* object) const { g_object_unref(object); }
};
struct Destroy {
  void operator()(cairo_t* context) const { cairo_destroy(context); }
  void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
};

class Document final : public PdfFile {
 public:
  explicit Document(PopplerDocument* document) : document_(document) {
    PopplerLayersIter* all = poppler_layers_iter_new(document);
    if (all) addLayers(all);
  }

  int pageCount() const override { return poppler_document_get_n_pages(document_.get()); }

  OdGePoint2d pageSize(int number) const override {
    const Page page(poppler_document_get_page(document_.get(), number));
    double width = 0, height = 0;
    if (page) poppler_page_get_size(page.get(), &width, &height);
    constexpr double inch = 72;
    return {width / inch, height / inch};
  }

  const std::vector<Layer>& layers() const override { return layers_; }

  void draw(int number, const std::vector<bool>& layersOn, Pixels& pixels) const override {
    const Page page(poppler_document_get_page(document_.get(), number));
    double width = 0, height = 0;
    if (page) poppler_page_get_size(page.get(), &width, &height);
    if (!(width > 0) || !(height > 0) || pixels.isEmpty()) return;
    for (size_t i = 0; i < layers_.size(); ++i) {
      const bool on = i < layersOn.size() ? layersOn[i] : layers_[i].isOn;
      (on ? poppler_layer_show : poppler_layer_hide)(handles_[i].get());
    }
    auto* bytes = reinterpret_cast<unsigned char*>(pixels.argb.data());
    const std::unique_ptr<cairo_surface_t, Destroy> surface(
        cairo_image_surface_create_for_data(bytes, CAIRO_FORMAT_ARGB32, pixels.width, pixels.height, pixels.width * 4));
    const std::unique_ptr<cairo_t, Destroy> context(cairo_create(surface.get()));
    cairo_scale(context.get(), pixels.width / width, pixels.height / height);
    poppler_page_render_for_printing(page.get(), context.get());
    cairo_surface_flush(surface.get());
  }

 private:
  using Page = std::unique_ptr<PopplerPage, Unref>;

  void addLayers(PopplerLayersIter* level) {
    do {
      if (PopplerLayer* layer = poppler_layers_iter_get_layer(level)) {
        const gchar* title = poppler_layer_get_title(layer);
        layers_.push_back({title ? fromUtf8(title) : OdString(), bool(poppler_layer_is_visible(layer))});
        handles_.emplace_back(layer);
      }
      if (PopplerLayersIter* below = poppler_layers_iter_get_child(level)) addLayers(below);
    } while (poppler_layers_iter_next(level));
    poppler_layers_iter_free(level);
  }

  const std::unique_ptr<PopplerDocument, Unref> document_;
  std::vector<Layer> layers_;
  std::vector<std::unique_ptr<PopplerLayer, Unref>> handles_;
};

}  // namespace

extern "C" __attribute__((visibility("default"))) PdfFile* readPdf(const char* path, const char* password,
                                                                   bool& needsPassword) {
  const std::unique_ptr<GFile, Unref> file(g_file_new_for_path(path));
  GError* error = nullptr;
  PopplerDocument* document =
      poppler_document_new_from_gfile(file.get(), *password ? password : nullptr, nullptr, &error);
  needsPassword = error && g_error_matches(error, POPPLER_ERROR, POPPLER_ERROR_ENCRYPTED);
  if (error) g_error_free(error);
  return document ? new Document(document) : nullptr;
}
