#include "FontsAndColorsPreferencePane.h"

#include <QButtonGroup>
#include <QFileDialog>
#include <QImageReader>
#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QPushButton>
#include <QStandardPaths>
#include <QToolButton>

#include "ColorWell.h"
#include "IVPresetNameController.h"
#include "KXFontPreviewField.h"
#include "alert.h"
#include "nameControls.h"
#include "settingControls.h"
#include "text.h"
#include "theme.h"

using namespace settingControls;

namespace {

constexpr QSize appearanceIconSize(72, 46);

// A small window in the colours of a palette.
void drawWindow(QPainter &painter, const QRectF &frame, const QPalette &palette)
{
    const qreal bar = frame.height() / 5;
    painter.fillRect(frame, palette.base());
    painter.fillRect(QRectF(frame.topLeft(), QSizeF(frame.width(), bar)), palette.window());
    painter.fillRect(QRectF(frame.topLeft(), QSizeF(frame.width() / 4, frame.height())), palette.window());
    painter.fillRect(QRectF(frame.left() + frame.width() / 4 + bar, frame.top() + 2 * bar, 2 * bar, 2 * bar),
        palette.highlight());
}

// Automatic is light on one side and dark on the other.
QIcon appearanceIcon(AppearanceStyle style)
{
    QPixmap picture(appearanceIconSize * 2);
    picture.setDevicePixelRatio(2);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);

    const QRectF frame = QRectF(QPointF(), appearanceIconSize).adjusted(0.5, 0.5, -0.5, -0.5);
    drawWindow(painter, frame, style == AppearanceStyle::Dark ? darkPalette() : lightPalette());
    if (style == AppearanceStyle::System) {
        painter.setClipRect(frame.adjusted(frame.width() / 2, 0, 0, 0));
        drawWindow(painter, frame, darkPalette());
        painter.setClipping(false);
    }
    painter.setPen(Qt::gray);
    painter.drawRect(frame);
    return picture;
}

QLabel *heading(const QString &title)
{
    auto *label = new QLabel(title);
    label->setFont(smallFont());
    label->setForegroundRole(QPalette::PlaceholderText);
    return label;
}

// One below the other, these make columns.
QWidget *areaRow(const std::array<QWidget *, 3> &controls)
{
    constexpr int widths[] = {160, 100, 140};
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    layout->setSpacing(look::margin);
    for (size_t i = 0; i < controls.size(); ++i) {
        controls[i]->setFixedWidth(widths[i]);
        layout->addWidget(controls[i]);
    }
    return row;
}

} // namespace

FontsAndColorsPreferencePane::FontsAndColorsPreferencePane()
{
    auto *form = new Form;
    setLayout(form);
    form->addGroup(text("Appearance:"), {appearanceButtons()});
    form->addGroup(text("Theme:"), {themeChoice()});
    addAreas(*form);
    form->addItem(new QSpacerItem(0, look::spacing));
    form->addRow(text("Thumbnail colors:"),
        colors(
            {{text("Name"), &m_prefs.thumbnailNameColor}, {text("Keywords"), &m_prefs.thumbnailKeywordsColor},
                {text("Border"), &m_prefs.thumbnailBorderColor},
                {text("Selected"), &m_prefs.thumbnailSelectedBorderColor},
                {text("Transparent"), &m_prefs.thumbnailTransparentColor}}));
    form->addRow(QString(), themedCheckBox(text("Draw a border"), m_prefs.drawsThumbnailBorder));
    form->addRow(QString(), themedCheckBox(text("Draw a shadow"), m_prefs.drawsThumbnailShadow));
    form->addGroup(text("Images:"),
        {themedCheckBox(text("Draw a checkerboard behind transparent areas"), m_prefs.drawsCheckerboard)});
    form->addItem(new QSpacerItem(0, look::spacing));
    form->addRow(text("Map:"),
        colors({{text("Pins"), &m_prefs.mapsPinColor}, {text("Selected"), &m_prefs.mapsSelectedPinColor}}));
    enableWells();
}

QWidget *FontsAndColorsPreferencePane::appearanceButtons()
{
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    auto *group = new QButtonGroup(row);
    const std::pair<AppearanceStyle, QString> styles[] = {{AppearanceStyle::Light, text("Light")},
        {AppearanceStyle::Dark, text("Dark")}, {AppearanceStyle::System, text("Automatic")}};
    for (const auto &[style, title] : styles) {
        auto *button = new QToolButton;
        button->setText(title);
        button->setIcon(appearanceIcon(style));
        button->setIconSize(appearanceIconSize);
        button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
        button->setCheckable(true);
        group->addButton(button, int(style));
        layout->addWidget(button);
    }
    layout->addStretch();
    follow(row, m_general.appearanceStyle,
        [this, group] { group->button(int(m_general.appearanceStyle()))->setChecked(true); });
    connect(group, &QButtonGroup::idClicked, this,
        [this](int style) { m_general.appearanceStyle.set(AppearanceStyle(style)); });
    return row;
}

QWidget *FontsAndColorsPreferencePane::themeChoice()
{
    auto *themes = new QComboBox;
    themes->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon); // names may be long
    follow(themes, m_prefs.themes, [this, themes] {
        themes->clear();
        themes->addItems(m_prefs.themes.names());
        themes->setCurrentText(m_prefs.themes.selectedName());
    });
    connect(themes, &QComboBox::textActivated, this,
        [this](const QString &name) { m_prefs.themes.select(name); });

    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    layout->addWidget(themes, 1);
    const std::pair<QString, std::function<void()>> commands[] = {
        {text("Duplicate…"), [this] { makeCopy(); }}, {text("Rename…"), [this] { renameTheme(); }},
        {text("Delete"), [this] { deleteTheme(); }}};
    for (const auto &[title, command] : commands) {
        auto *button = new QPushButton(title);
        connect(button, &QPushButton::clicked, this, command);
        layout->addWidget(button);
    }
    return row;
}

void FontsAndColorsPreferencePane::addAreas(Form &form)
{
    struct Area {
        QString title;
        FontSetting *font;
        std::vector<Setting<QColor> *> backgrounds;
        ThemeImageSetting *picture;
    };
    const Area areas[] = {
        {text("Sidebar:"), &m_prefs.sidebarFont, {&m_prefs.sidebarBgColor}, nullptr},
        {text("List:"), &m_prefs.listviewFont, {&m_prefs.listviewBgColor, &m_prefs.listviewAlternateBgColor},
            nullptr},
        {text("Thumbnails:"), nullptr, {&m_prefs.thumbnailBgColor}, &m_prefs.thumbnailBgPattern},
        {text("Viewer:"), nullptr, {&m_prefs.previewBgColor}, &m_prefs.previewBgPattern},
        {text("Fullscreen:"), nullptr, {&m_prefs.fullscreenBgColor}, &m_prefs.fullscreenBgPattern},
        {text("Slideshow:"), &m_prefs.slideshowFont, {&m_prefs.slideshowBgColor},
            &m_prefs.slideshowBgPattern},
    };

    form.addGroup(
        {}, {areaRow({heading(text("Font")), heading(text("Background")), heading(text("Picture"))})});
    for (const Area &area : areas) {
        auto *wells = new QWidget;
        auto *layout = new QHBoxLayout(wells);
        layout->setContentsMargins({});
        for (Setting<QColor> *background : area.backgrounds)
            layout->addWidget(colorWell(*background));
        layout->addStretch();
        QWidget *row = areaRow({area.font ? fontField(*area.font) : new QWidget, wells,
            area.picture ? pictureButton(*area.picture) : new QWidget});
        nameControls(*wells, area.title + ' ' + text("Background"));
        nameControls(*row, area.title);
        form.addRow(area.title, row);
    }
}

void FontsAndColorsPreferencePane::changeEvent(QEvent *event)
{
    KXPreferencePane::changeEvent(event);
    if (event->type() == QEvent::PaletteChange)
        enableWells();
}

// The program's look may have colours of its own there.
void FontsAndColorsPreferencePane::enableWells()
{
    for (const auto &[well, setting] : m_replaceable) {
        well->setEnabled(setting->isInUse());
        well->setToolTip(setting->isInUse() ? QString()
                : hasHighContrast()         ? text("Not with high contrast")
                                            : text("Only in the light appearance"));
    }
}

QLayout *FontsAndColorsPreferencePane::colors(
    const std::vector<std::pair<QString, Setting<QColor> *>> &settings)
{
    auto *grid = new QGridLayout;
    grid->setHorizontalSpacing(look::margin);
    grid->setVerticalSpacing(2);
    for (const auto &[title, setting] : settings) {
        const int column = grid->columnCount();
        QWidget *well = colorWell(*setting);
        well->setAccessibleName(title);
        grid->addWidget(well, 0, column, Qt::AlignHCenter);
        grid->addWidget(heading(title), 1, column, Qt::AlignHCenter);
    }
    grid->setColumnStretch(grid->columnCount(), 1);
    return grid;
}

QWidget *FontsAndColorsPreferencePane::fontField(FontSetting &setting)
{
    auto *field = new KXFontPreviewField;
    follow(field, setting, [field, &setting] { field->setSelectedFont(setting()); });
    connect(field, &KXFontPreviewField::clicked, this, [this, field] {
        if (canEdit())
            field->choose();
    });
    connect(
        field, &KXFontPreviewField::fontChosen, this, [&setting](const QFont &font) { setting.set(font); });
    return field;
}

QWidget *FontsAndColorsPreferencePane::colorWell(Setting<QColor> &setting)
{
    auto *well = new ColorWell;
    follow(well, setting, [well, &setting] { well->setColor(setting()); });
    connect(well, &ColorWell::clicked, this, [this, well] {
        if (canEdit())
            well->choose();
    });
    connect(well, &ColorWell::colorChosen, this, [&setting](const QColor &color) { setting.set(color); });
    if (const auto *replaceable = dynamic_cast<const ThemeColorSetting *>(&setting))
        m_replaceable.emplace_back(well, replaceable);
    return well;
}

QWidget *FontsAndColorsPreferencePane::pictureButton(ThemeImageSetting &setting)
{
    auto *button = new QPushButton;
    auto *menu = new QMenu(button);
    button->setMenu(menu);
    menu->addAction(text("None"), this, [this, &setting] {
        if (canEdit())
            setting.set({});
    });
    menu->addAction(text("Choose…"), this, [this, &setting] {
        if (canEdit())
            browse(setting);
    });
    follow(button, setting, [button, &setting] {
        showPath(*button, setting(), 120);
        if (setting().isEmpty())
            button->setText(text("None"));
    });
    return button;
}

QWidget *FontsAndColorsPreferencePane::themedCheckBox(const QString &title, Setting<bool> &setting)
{
    auto *box = new QCheckBox(title);
    follow(box, setting, [box, &setting] { box->setChecked(setting()); });
    connect(box, &QCheckBox::clicked, this, [this, box, &setting](bool isOn) {
        if (canEdit())
            setting.set(isOn);
        box->setChecked(setting());
    });
    return box;
}

// A theme that comes with the program needs a copy first, which is selected then.
bool FontsAndColorsPreferencePane::canEdit()
{
    if (!m_prefs.themes.isSelectedBuiltIn())
        return true;
    const int answer =
        alert(window(), text("The Theme “%1” is owned by the system", {m_prefs.themes.selectedName()}),
            text("If you wish to edit it, you must first make a copy"), {text("Make Copy"), text("Cancel")});
    return answer == 0 && makeCopy();
}

bool FontsAndColorsPreferencePane::makeCopy()
{
    const QString name =
        askForName(text("Copy of") + ' ' + m_prefs.themes.selectedName(), m_prefs.themes.names());
    if (name.isEmpty())
        return false;
    m_prefs.themes.duplicateSelected(name);
    return true;
}

void FontsAndColorsPreferencePane::renameTheme()
{
    if (m_prefs.themes.isSelectedBuiltIn()) {
        canEdit();
        return;
    }
    QStringList others = m_prefs.themes.names();
    others.removeOne(m_prefs.themes.selectedName());
    const QString name = askForName(m_prefs.themes.selectedName(), others);
    if (!name.isEmpty())
        m_prefs.themes.renameSelected(name);
}

void FontsAndColorsPreferencePane::deleteTheme()
{
    if (m_prefs.themes.isSelectedBuiltIn())
        alert(window(), text("The Theme “%1” is owned by the system", {m_prefs.themes.selectedName()}),
            text("The theme cannot be deleted!"));
    else if (runAlert(window(),
                 {.message = text("Do you want to delete the theme “%1”?", {m_prefs.themes.selectedName()}),
                     .information = text("It will be gone for good."),
                     .buttons = {text("Cancel"), text("Delete")},
                     .escapeButton = 0})
                 .button
        == 1)
        m_prefs.themes.deleteSelected();
}

// Empty when the user cancels.
QString FontsAndColorsPreferencePane::askForName(const QString &proposed, const QStringList &taken)
{
    IVPresetNameController question(
        proposed, text("Please enter a name for this theme:"),
        [&taken](const QString &name) { return !taken.contains(name); }, window());
    return question.exec() == QDialog::Accepted ? question.name() : QString();
}

void FontsAndColorsPreferencePane::browse(ThemeImageSetting &setting)
{
    const QString present = setting();
    const QString start =
        present.isEmpty() ? QStandardPaths::writableLocation(QStandardPaths::PicturesLocation) : present;
    // Other pictures would leave the background empty.
    QStringList patterns;
    for (const QByteArray &format : QImageReader::supportedImageFormats())
        patterns.append("*." + format);
    const QString chosen =
        QFileDialog::getOpenFileName(window(), {}, start, text("Pictures (%1)", {patterns.join(' ')}));
    if (!chosen.isEmpty())
        setting.set(chosen);
}
