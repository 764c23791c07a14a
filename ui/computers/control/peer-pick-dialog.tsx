import { useHomeApp, useHomeStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { PeerPathPicker } from '../picker/peer-path-picker.tsx';

/** Shows here what a driven computer would ask in a dialog of its own, one question at a time. */
export function PeerPickDialog() {
  const t = useT();
  const { ports, peers } = useHomeApp();
  const pick = useHomeStore(state => state.peers.picks[0]);
  if (!pick) return null;
  const { id, deviceId, computer, kind } = pick;
  return (
    <PeerPathPicker
      key={id}
      kind={kind}
      initialPath={null}
      browse={(path, withFiles) => ports.remoteControl.browseComputer(deviceId, path, withFiles)}
      answer={paths => void peers.answerPick(id, paths)}
      title={t(kind === 'folder' ? 'peers.pick.folder' : 'peers.pick.files', { name: computer })}
    />
  );
}
