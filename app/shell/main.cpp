#include "Frame.h"
#include "Image.h"
#include "ImageIOInitialize.h"
#include "systemImages.h"

#include <QApplication>
#include <QLabel>

namespace {

QImage pictureOf(KXImageIO::Image &image, KXImageIO::KXSize size)
{
    if (!image.reload())
        return {};
    const auto layer = image.frames().front()->getCompositeLayer(size);
    QImage picture(layer->size().width, layer->size().height, QImage::Format_RGBA8888);
    layer->copyToRGBA(picture.bits(), KXImageIO::KXRect(layer->size()), size_t(picture.bytesPerLine()));
    return picture;
}

} // namespace

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    KXImageIO::ImageIOInitialize();
    installSystemImages();
    QLabel window;
    if (argc > 1) {
        const auto image = std::make_shared<KXImageIO::Image>(argv[1]);
        window.setPixmap(QPixmap::fromImage(pictureOf(*image, {800, 600})));
        if (!image->failure().empty())
            window.setText(QString::fromStdString(image->failure()));
    }
    window.show();
    return application.exec();
}
