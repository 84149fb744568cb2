/*
 * Shows the Windows dialogs by running PowerShell scripts built on Windows Forms. Each method
 * shapes its question into the fields that its script reads from `$data`, and `ask` runs the
 * script and gives back its text. The file and folder scripts answer only after OK, so a cancelled
 * or stopped dialog has no text and becomes null. Each script opens its dialog with the hidden
 * `$owner` window from `WITH_WINDOWS`, which therefore has to come first.
 */
import { basename, dirname } from 'node:path/win32';
import type { FileFilter } from '../../types.ts';
import { runPowerShell, WITH_WINDOWS } from './powerShell.ts';
import type { SystemDialogs } from './tools.ts';

const FOLDER = `${WITH_WINDOWS}
$dialog = New-Object Windows.Forms.FolderBrowserDialog
if ($data.title) { $dialog.Description = $data.title }
if ($data.folder) { $dialog.SelectedPath = $data.folder }
if ($dialog.ShowDialog($owner) -eq 'OK') { Answer $dialog.SelectedPath }`;

/**
 * The paths are joined by a line feed, which no Windows file name can hold, so `openFiles` can
 * split them again without doubt.
 */
const FILES = `${WITH_WINDOWS}
$dialog = New-Object Windows.Forms.OpenFileDialog -Property @{ Multiselect = $true; Filter = $data.filter }
if ($data.title) { $dialog.Title = $data.title }
if ($data.folder) { $dialog.InitialDirectory = $data.folder }
if ($dialog.ShowDialog($owner) -eq 'OK') { Answer ($dialog.FileNames -join [char]10) }`;

/**
 * The folder is set without a check because `saveFile` derives one from `suggested` each time,
 * unlike the opening dialogs, where it may be absent.
 */
const SAVE = `${WITH_WINDOWS}
$dialog = New-Object Windows.Forms.SaveFileDialog -Property @{ OverwritePrompt = $true; Filter = $data.filter }
if ($data.title) { $dialog.Title = $data.title }
$dialog.InitialDirectory = $data.folder
$dialog.FileName = $data.name
if ($dialog.ShowDialog($owner) -eq 'OK') { Answer $dialog.FileName }`;

/** The system's own message box has fixed buttons in the system's language, so this one is put together. */
const MESSAGE = `${WITH_WINDOWS}
$form = New-Object Windows.Forms.Form -Property @{
  Text = 'Quillora'; TopMost = $true; StartPosition = 'CenterScreen'; FormBorderStyle = 'FixedDialog'
  MinimizeBox = $false; MaximizeBox = $false; AutoSize = $true; AutoSizeMode = 'GrowAndShrink'
  Font = [Drawing.SystemFonts]::MessageBoxFont
}
$rows = New-Object Windows.Forms.FlowLayoutPanel -Property @{
  FlowDirection = 'TopDown'; AutoSize = $true; WrapContents = $false; Padding = 12
}
foreach ($text in @($data.message, $data.detail)) {
  if (-not $text) { continue }
  $rows.Controls.Add((New-Object Windows.Forms.Label -Property @{
    Text = $text; UseMnemonic = $false; AutoSize = $true; Margin = 6
    MaximumSize = New-Object Drawing.Size 460, 0
  }))
}
$rows.Controls[0].Font = New-Object Drawing.Font $form.Font, 'Bold'
$row = New-Object Windows.Forms.FlowLayoutPanel -Property @{ AutoSize = $true; Anchor = 'Right' }
$script:pressed = $data.cancelButton
$buttons = @(foreach ($text in $data.buttons) {
  New-Object Windows.Forms.Button -Property @{
    Text = $text.Replace('&', '&&'); AutoSize = $true; Margin = 6
  }
})
for ($index = 0; $index -lt $buttons.Count; $index++) {
  $buttons[$index].Tag = $index
  $buttons[$index].Add_Click({ param($button) $script:pressed = $button.Tag; $form.Close() })
  $row.Controls.Add($buttons[$index])
}
$rows.Controls.Add($row)
$form.Controls.Add($rows)
$form.AcceptButton = $buttons[$data.defaultButton]
$form.CancelButton = $buttons[$data.cancelButton]
$form.ActiveControl = $buttons[$data.defaultButton]
$null = $form.ShowDialog($owner)
Answer "$script:pressed"`;

/** Null when the dialog was cancelled. */
const ask = async (script: string, question: object, signal: AbortSignal) =>
  (await runPowerShell(script, question, signal)) || null;

/**
 * Windows Forms wants pairs of label and patterns in one text: Images with png and jpg, then All
 * with *, gives `Images|*.png;*.jpg|All|*.*`. A "|" inside a name would upset the pairs.
 */
const filterText = (filters: FileFilter[] = []) =>
  filters
    .map(({ name, extensions }) => `${name}|${extensions.map((extension) => `*.${extension}`).join(';')}`)
    .join('|');

export const windowsDialogs: SystemDialogs = {
  openFolder: (question, signal) => ask(FOLDER, question, signal),

  // `filters` is taken out of the question because the script reads only the finished text in
  // `filter`. A null from `ask` skips the split and stays null, so cancelling never looks like an
  // empty list.
  openFiles: async ({ filters, ...question }, signal) =>
    (await ask(FILES, { ...question, filter: filterText(filters) }, signal))?.split('\n') ?? null,

  saveFile({ title, suggested, filters }, signal) {
    // Uses the win32 path functions, so `C:\Scans\a.png` splits into `C:\Scans` and `a.png`
    // whatever system this code runs on.
    const question = { title, folder: dirname(suggested), name: basename(suggested), filter: filterText(filters) };
    return ask(SAVE, question, signal);
  },

  // The script prints the index of the pressed button. "0" is a non-empty text, so it passes the
  // `||` in `ask` and becomes the number 0. Closing the window prints the cancel index that the
  // script set beforehand; only a stopped script gives null, and then `cancelButton` is filled in
  // here.
  message: async (box, signal) => Number((await ask(MESSAGE, box, signal)) ?? box.cancelButton),
};
